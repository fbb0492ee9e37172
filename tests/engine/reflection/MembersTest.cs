/*
 * Exercises the lookup of an object's values and methods by name. Door and its heir Gate carry
 * same-named properties and fields, overloads, overrides, default arguments and secret members,
 * and the tests ask one shared Members of Gate what it finds. Each test makes its own gate, so
 * written values do not spill over.
 */
using Kovra.Engine;

namespace Kovra.Tests.Reflection;

public sealed class MembersTest
{
    [Secret] public sealed class Ticket;

    public class Door : Behaviour
    {
        public int Width { get; set; } = 2;
        public int width = 5;
        public int Height { get; } = 3;
        public int height = 6;
        [Secret] public virtual string Code { get; set; } = "1234";
        /// <summary>
        /// The property has no mark of its own; it is hidden because its type is secret.
        /// </summary>
        public Ticket Ticket { get; } = new();
        [Secret] public string ReadCode() => Code;
        public virtual string Open() => "door";
        /// <summary>
        /// Leaves its result in Width: the length of the reason, so 4 for "wind", or the speed cut
        /// to a whole number when loud.
        /// </summary>
        public void Close(float speed, string why = "wind", bool loudly = false) => Width = loudly ? (int)speed : why.Length;
        public void Fail() => throw new InvalidOperationException("jammed");
    }

    public sealed class Gate : Door
    {
        public void Lift() { }
        public override string Open() => "gate";
        /// <summary>
        /// The override does not repeat the mark, yet Code must stay hidden on a Gate too.
        /// </summary>
        public override string Code { get; set; } = "5678";
        public void Lift(int by) { }
    }

    private static readonly Members OfGate = Members.Of(typeof(Gate));

    [Fact]
    public void Members_are_found_in_any_letter_case_and_a_property_goes_before_a_field()
    {
        var gate = new Gate();
        Assert.Equal(2, OfGate.FindReadable("WIDTH")!.Get(gate));
        Assert.Equal(3, OfGate.FindReadable("height")!.Get(gate));
        OfGate.FindWritable("Height")!.Set(gate, 9); // The property cannot be written, so the field of the same name is.
        Assert.Equal((3, 9), (gate.Height, gate.height));
        Assert.Null(OfGate.FindReadable("depth"));
    }

    [Fact]
    public void Methods_stand_in_declared_order_own_ones_first_and_take_default_values()
    {
        var names = OfGate.Operations.Select(operation => operation.Name).ToArray();
        // Open appears once, at the place of Gate's override, and ReadCode is missing because it
        // is secret.
        Assert.Equal(["Lift", "Open", "Lift", "Close", "Fail"], names[..5]);
        Assert.Contains("Destroy", names);
        Assert.DoesNotContain("GetType", names);

        var gate = new Gate();
        Assert.Equal("gate", OfGate.FindOperation("open", 0)!.Call(gate));
        // Speed has no default value, so a call without arguments fits nothing.
        Assert.Null(OfGate.FindOperation("close", 0));
        OfGate.FindOperation("close", 1)!.Call(gate, 7f);
        Assert.Equal("wind".Length, gate.Width);
        OfGate.FindOperation("close", 3)!.Call(gate, 7f, "storm", true);
        Assert.Equal(7, gate.Width);
        // The method's own exception arrives, not one wrapped by reflection.
        Assert.Equal("jammed", Assert.Throws<InvalidOperationException>(() => OfGate.FindOperation("fail", 0)!.Call(gate)).Message);
    }

    [Fact]
    public void What_is_secret_does_not_exist_for_others()
    {
        foreach (var name in (string[])["Code", "Ticket"]) Assert.Null(OfGate.FindReadable(name) ?? OfGate.FindWritable(name));
        Assert.Null(OfGate.FindOperation("ReadCode", 0));
        Assert.Empty(Members.Of(typeof(Ticket)).Values);
    }
}
