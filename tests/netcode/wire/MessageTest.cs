/*
 * Checks the byte form of values both ways: MessageWriter's output is compared as hex or read back
 * with MessageReader. A reader doesn't throw on bad input but sets Failed, so tests look at that
 * and at Remaining. The tests share the field _writer, but xUnit makes a new instance of the class
 * for each case, so each begins with an empty one.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Wire;

public class MessageTest
{
    private readonly MessageWriter _writer = new();

    /// <summary>
    /// Up to 240 the byte is the value. F1 to F8 add one byte: F8FF is 240 + 7 * 256 + 255 = 2287.
    /// F9 adds two, counted from 2288, with the higher byte first or last alike in these rows. From
    /// FA on, the plain value follows, lowest byte first, in three bytes for FA, four for FB and
    /// eight for FF.
    /// </summary>
    [Theory]
    [InlineData(0ul, "00")]
    [InlineData(240ul, "F0")]
    [InlineData(241ul, "F101")]
    [InlineData(2287ul, "F8FF")]
    [InlineData(2288ul, "F90000")]
    [InlineData(67823ul, "F9FFFF")]
    [InlineData(67824ul, "FAF00801")]
    [InlineData(0xFFFFFFul, "FAFFFFFF")]
    [InlineData(0x1000000ul, "FB00000001")]
    [InlineData(ulong.MaxValue, "FFFFFFFFFFFFFFFFFF")]
    public void Unsigned_numbers_take_as_few_bytes_as_they_need(ulong value, string bytes)
    {
        _writer.WriteULong(value);
        Assert.Equal(bytes, Hex);
        var reader = new MessageReader(_writer.Written);
        Assert.Equal(value, reader.ReadULong());
        AssertReadToTheEnd(reader);
    }

    /// <summary>
    /// The sign moves into the lowest bit, so that small negative numbers stay short too: 11
    /// becomes 22, which is 16 in hex, and -1 becomes 1. int.MinValue becomes 0xFFFFFFFF, which
    /// needs the prefix FB and four bytes.
    /// </summary>
    [Theory]
    [InlineData(11, "16")]
    [InlineData(52, "68")]
    [InlineData(-1, "01")]
    [InlineData(int.MinValue, "FBFFFFFFFF")]
    [InlineData(int.MaxValue, "FBFEFFFFFF")]
    public void Signed_numbers_near_zero_are_short(int value, string bytes)
    {
        _writer.WriteInt(value);
        Assert.Equal(bytes, Hex);
        Assert.Equal(value, new MessageReader(_writer.Written).ReadInt());
    }

    [Fact]
    public void Texts_carry_their_length_and_may_be_absent()
    {
        _writer.WriteString("abc");
        _writer.WriteString("Ü");
        _writer.WriteString("");
        _writer.WriteString(null);
        // Two bytes, the lower first, hold the length in UTF-8 plus one, which leaves 0000 free
        // for null. "abc" has 0400 in front, and "Ü", being two bytes long, has 0300.
        Assert.Equal("04006162630300C39C01000000", Hex);
        var reader = new MessageReader(_writer.Written);
        Assert.Equal(("abc", "Ü", "", null), (reader.ReadString(), reader.ReadString(), reader.ReadString(), reader.ReadString()));
        AssertReadToTheEnd(reader);
    }

    [Fact]
    public void Every_kind_of_value_comes_back_as_it_was()
    {
        var place = new Vector3(1, -2, 3.5f);
        _writer.WriteBool(true);
        _writer.WriteUShort(0xABCD);
        _writer.WriteLong(long.MinValue);
        _writer.WriteFloat(0.1f);
        _writer.WriteDouble(Math.PI);
        _writer.WriteVector3(place);
        _writer.WriteQuaternion(Quaternion.Identity);
        _writer.WriteColor(Color.White);
        _writer.WriteByteArray([1, 2, 3]);
        _writer.WriteBoolArray([true, false]);
        _writer.WriteFloatArray([]);
        _writer.WriteVector3Array([place, default]);
        _writer.WriteStringArray(["a", null]);
        _writer.WriteStringArray(null);

        // The reads must follow the order of the writes exactly, since the bytes of a number or a
        // text don't tell its type.
        var reader = new MessageReader(_writer.Written);
        Assert.True(reader.ReadBool());
        Assert.Equal(0xABCD, reader.ReadUShort());
        Assert.Equal(long.MinValue, reader.ReadLong());
        Assert.Equal(0.1f, reader.ReadFloat());
        Assert.Equal(Math.PI, reader.ReadDouble());
        Assert.Equal(place, reader.ReadVector3());
        Assert.Equal(Quaternion.Identity, reader.ReadQuaternion());
        Assert.Equal(Color.White, reader.ReadColor());
        Assert.Equal([1, 2, 3], reader.ReadByteArray());
        Assert.Equal([true, false], reader.ReadBoolArray()!);
        Assert.Equal([], reader.ReadFloatArray()!);
        Assert.Equal([place, default], reader.ReadVector3Array()!);
        Assert.Equal(["a", null], reader.ReadStringArray()!);
        Assert.Null(reader.ReadStringArray());
        AssertReadToTheEnd(reader);
    }

    /// <summary>
    /// 240 and 241 lie on either side of the step where an unsigned number grows to two bytes, and
    /// 70000 is past the one to four.
    /// </summary>
    [Theory]
    [InlineData(3)]
    [InlineData(240)]
    [InlineData(241)]
    [InlineData(70000)]
    public void A_block_can_be_skipped_unread(int size)
    {
        var start = _writer.BeginBlock();
        _writer.WriteRaw(new byte[size - 1]);
        // The 7 is the last byte of the block, so reading it there shows that the block begins and
        // ends in the right place.
        _writer.WriteByte(7);
        _writer.EndBlock(start);
        _writer.WriteString("after");

        var reader = new MessageReader(_writer.Written);
        // This moves the reader past the whole block, which is why "after" can be read before
        // anything inside it.
        var block = reader.ReadBlock();
        Assert.Equal("after", reader.ReadString());
        Assert.Equal(size, block.Remaining);
        block.ReadRaw(size - 1);
        Assert.Equal(7, block.ReadByte());
    }

    /// <summary>
    /// Action has no ref parameter. With ref, the reader that the lambda uses is the same one whose
    /// failure is checked afterwards.
    /// </summary>
    private delegate void Reading(ref MessageReader reader);

    [Fact]
    public void What_is_no_such_value_fails_and_gives_nothing()
    {
        Refuses("", (ref r) => r.ReadByte());
        Refuses("FB000000", (ref r) => r.ReadULong());
        // FC announces five bytes, and these make 2^32, one more than a uint can hold.
        Refuses("FC0000000001", (ref r) => r.ReadUInt());
        Refuses("02", (ref r) => r.ReadBool());
        Refuses("040061", (ref r) => Assert.Null(r.ReadString()));
        // The length is right, but C3 must be followed by a continuation byte in UTF-8, and 28 is
        // none.
        Refuses("0300C328", (ref r) => Assert.Null(r.ReadString()));
        Refuses("FFFFFFFFFFFFFFFFFF", (ref r) => Assert.Null(r.ReadByteArray()));
        Refuses("FBFFFFFF7F0000", (ref r) => Assert.Null(r.ReadVector3Array()));
        Refuses("030100", (ref r) => Assert.Null(r.ReadStringArray()));
        Refuses("05000000", (ref r) => Assert.True(r.ReadBlock().Failed));
        // These bytes are a float NaN, and the next ones a double infinity: both are refused
        // because OnlyFinite is set.
        Refuses("0000C07F", (ref r) => Assert.Equal(0, r.ReadFloat()));
        Refuses("000000000000F07F", (ref r) => Assert.Equal(0, r.ReadDouble()));

        static void Refuses(string bytes, Reading read)
        {
            var reader = new MessageReader(Convert.FromHexString(bytes)) { OnlyFinite = true };
            read(ref reader);
            Assert.True(reader.Failed, bytes);
            // After a failure, further reads give zero and the rest of the message counts as used
            // up.
            Assert.Equal(0, reader.ReadInt());
            Assert.Equal(0, reader.Remaining);
        }
    }

    [Fact]
    public void A_text_that_cannot_be_sent_says_so_to_the_sender() =>
        Assert.Contains("too long",
            Assert.Throws<ArgumentException>(() => _writer.WriteString(new string('x', MessageWriter.LongestText + 1))).Message);

    private string Hex => Convert.ToHexString(_writer.Written);

    private static void AssertReadToTheEnd(MessageReader reader)
    {
        Assert.False(reader.Failed);
        Assert.Equal(0, reader.Remaining);
    }
}
