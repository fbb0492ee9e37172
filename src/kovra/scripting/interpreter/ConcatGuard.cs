using Lua;
using Lua.Runtime;

namespace Kovra.Scripting;

/// <summary>
/// Puts a call of ours before each ".." of compiled code. One such instruction can join 200 strings, so that a few of them
/// between two checks of the budget would ask for gigabytes. The call also writes numbers as Lua does, with 14 digits.
/// </summary>
internal static class ConcatGuard
{
    private const int AddedInstructions = 2;

    /// <summary>By the number of operands, which are registers.</summary>
    private static readonly LuaFunction[] Guards =
        [.. Enumerable.Range(0, Instruction.MaxArgA + 1).Select(operands => HostFunction.Make("..", call => Guard(call, operands)))];

    public static Prototype AddTo(Prototype function)
    {
        var moved = NewPlaces(function.Code);
        List<LuaValue> constants = [.. function.Constants];
        List<Instruction> code = [];
        List<int> lines = [];
        for (var place = 0; place < function.Code.Length; place++)
        {
            var instruction = function.Code[place];
            if (instruction.OpCode == OpCode.Concat)
            {
                // The operands are the topmost registers in use, so the next one is free.
                var free = instruction.C + 1;
                code.Add(Instruction.CreateABx(OpCode.LoadK, free, constants.Count));
                code.Add(Instruction.CreateABC(OpCode.Call, free, 1, 1));
                constants.Add(Guards[free - instruction.B]);
            }
            else if (instruction.OpCode is OpCode.Jmp or OpCode.ForLoop or OpCode.ForPrep or OpCode.TForLoop)
            {
                var distance = moved[place + 1 + instruction.SBx] - moved[place + 1];
                if (Math.Abs(distance) > Instruction.MaxArgSBx) throw new InvalidDataException("control structure too long");
                instruction.SBx = distance;
            }
            code.Add(instruction);
            while (lines.Count < code.Count) lines.Add(function.LineInfo[place]);
        }
        var locals = function.LocalVariables.ToArray()
            .Select(local => local with { StartPc = moved[local.StartPc], EndPc = moved[local.EndPc] });
        return new Prototype(function.ChunkName, function.LineDefined, function.LastLineDefined, function.ParameterCount,
            function.MaxStackSize + 1, function.HasVariableArguments, [.. constants], [.. code],
            [.. function.ChildPrototypes.ToArray().Select(AddTo)], [.. lines], [.. locals], [.. function.UpValues]);
    }

    /// <summary>Where each instruction, with its guard, will begin; and where the code will end.</summary>
    private static int[] NewPlaces(ReadOnlySpan<Instruction> code)
    {
        var places = new int[code.Length + 1];
        for (var i = 0; i < code.Length; i++) places[i + 1] = places[i] + 1 + (code[i].OpCode == OpCode.Concat ? AddedInstructions : 0);
        return places;
    }

    private static int Guard(LuaFunctionExecutionContext call, int count)
    {
        var operands = call.State.Stack.AsSpan().Slice(call.ReturnFrameBase - count, count);
        var arePlain = true;
        var length = 0L;
        foreach (var operand in operands)
        {
            if (operand.Type == LuaValueType.String) length += operand.Read<string>().Length;
            else if (operand.Type != LuaValueType.Number) arePlain = false; // Its metamethod has to get numbers as they are.
        }
        ScriptBudget.CheckLength(length);
        foreach (ref var operand in operands)
            if (arePlain && operand.Type == LuaValueType.Number) operand = NumberText.Of(operand.Read<double>());
        return call.Return();
    }
}
