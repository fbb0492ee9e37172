/*
 * Unpacks lists compressed for EXT_meshopt_compression and compares them with the numbers they
 * were made from. The names in Lists steer everything: the first word is the mode, a middle word
 * is the filter, and a last word such as short gives the type of the numbers. Write puts the
 * packed bytes into a small glTF file, and Unpack runs Meshopt on it and returns the bytes of its
 * first view. The same lists are then cut and altered to see how damage is handled.
 */
using System.Runtime.InteropServices;
using Kovra.Engine;

namespace Kovra.Tests.Models;

/// <summary>What the encoder that everybody uses has made of a few numbers.</summary>
public sealed class MeshoptTest
{
    /// <summary>
    /// Eight triangles, three corners each. The values stay small enough for two bytes, so the same
    /// numbers serve both strides.
    /// </summary>
    private static readonly int[] Corners = [0, 1, 2, 2, 1, 3, 2, 3, 4, 4, 3, 5, 9, 8, 7, 7, 8, 0, 0, 100, 99, 20, 30, 40];
    /// <summary>
    /// Half of 32767 is 16383.5, which MathF.Round takes to the even neighbour, 16384.
    /// </summary>
    private static readonly float Half = MathF.Round(0.5f * short.MaxValue);

    /// <summary>
    /// Stride is the size of one element in bytes, and Packed is base64, in which line breaks are
    /// ignored. Tolerance counts in the units of the unpacked numbers: lists without a filter must
    /// match exactly, while filters round. So 0.6 * 127 = 76.2 may come back as a whole number up
    /// to 1 away, and the short ones may be off by 20 in 32767.
    /// </summary>
    private static readonly Dictionary<string, (int Stride, string Packed, double[] Numbers, double Tolerance)> Lists = new()
    {
        ["TRIANGLES"] = (4, "4fAQABD/GP///xIBAf8NyAEB/50BFBQAdodWZ3iphmWJaJgBaQAA", [.. Corners], 0),
        ["TRIANGLES short"] = (2, "4fAQABD/GP///xIBAf8NyAEB/50BFBQAdodWZ3iphmWJaJgBaQAA", [.. Corners], 0),
        ["INDICES"] = (4, "0QAEBAACCAIEBAACCBACAgAEHgCRAwNQKCgAAAAA", [.. Corners], 0),
        ["ATTRIBUTES short"] = (4, """
            oFVVVVUqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqqAAAAAFVVVVU66urq+gUFBerq6uoFBQUF
            6urq6gUFBQXv6urqBfn+BQUF6urq6gUFBQXq6urqBQUFBer66uoF/foFBerq6uoFBQUF6urq6gUFBQXq7+rqBQX5/gUF6urq6gUFBQXq6urqBQUFBerq+uoFBf36
            Berq6uoFBQUF6urq6gUFBQXq6u/qBQUF+f4FQRAEQTAAAAAFDwAAAAYFAPAAAAYFAA8AAAYFAADwAAYFAAAPAAYFFaqqqqqqqqqqqqqqAAGAAAAAFerq6uoFBQUF
            6urq6gUFBQXq6uoABQUFAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAIQD
            """, [.. Enumerable.Range(0, 300).SelectMany(i => new double[] { i, i % 50 == 0 ? 900 : i % 4 })], 0),
        ["ATTRIBUTES OCTAHEDRAL byte"] = (4, "oAE8AAAAa5EBPAAAAP79AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAfwB/AA==",
            [127, 0, 0, 0, 0, 0.6 * 127, -0.8 * 127, 0, 0, 0, 127, 0], 1),
        ["ATTRIBUTES OCTAHEDRAL short"] = (8,
            "oAE8AAAA2dwBPAAAAAUHARgAAAABPAAAAA4NAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAP8HAAD/BwAA",
            [32767, 0, 0, 0, 0, 0.6 * 32767, -0.8 * 32767, 0, 0, 0, 32767, 0], 20),
        ["ATTRIBUTES QUATERNION short"] = (8, """
            oAEMAAAAsQEMAAAACgE8AAAAbuABPAAAAA0YAQwAAACyAQwAAAALARwAAAADAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAP8H
            """, [0, 0, 0, 32767, -0.6 * 32767, 0, 0.8 * 32767, 0, Half, Half, Half, -Half], 20),
        ["ATTRIBUTES EXPONENTIAL float"] = (12, """
            oAE8AAAAT1ABOAAAAEEBGAAAAAE8AAAAEtsBPAAAAP//ATwAAAB8ewABPAAAABLbATwAAAAEAwEwAAAADwABPAAAABLbAAAAAAAAAAAAAAAAAAAAAAAAAAAAIADzAAAA
            8wAIAPM=
            """, [1, 0, 0.25, -2.5, 1000, 0.125, 0, 0, 0], 0.01),
    };

    public static TheoryData<string> Names => [.. Lists.Keys];

    [Theory, MemberData(nameof(Names))]
    public void A_list_comes_back_as_it_was(string name)
    {
        var (stride, packed, numbers, tolerance) = Lists[name];
        var bytes = Unpack(name, Convert.FromBase64String(packed));
        // The stride alone does not tell the type: four bytes are one index, but two shorts in
        // "ATTRIBUTES short". Hence the look at the first letter.
        double[] found = name.Split(' ')[^1] switch
        {
            "byte" => [.. MemoryMarshal.Cast<byte, sbyte>(bytes).ToArray()],
            "float" => [.. MemoryMarshal.Cast<byte, float>(bytes).ToArray()],
            _ when stride == 4 && name[0] != 'A' => [.. MemoryMarshal.Cast<byte, int>(bytes).ToArray()],
            _ => [.. MemoryMarshal.Cast<byte, short>(bytes).ToArray()],
        };
        // Zip stops at the shorter list, so without this check missing numbers would go unnoticed.
        Assert.Equal(numbers.Length, found.Length);
        Assert.All(numbers.Zip(found), pair => Assert.Equal(pair.First, pair.Second, tolerance));
    }

    [Theory, MemberData(nameof(Names))]
    public void A_damaged_list_is_refused_or_wrong_but_never_read_past_its_end(string name)
    {
        var packed = Convert.FromBase64String(Lists[name].Packed);
        // Every shorter length is tried, from no bytes at all to one byte missing.
        for (var length = 0; length < packed.Length; length++) Try(packed[..length]);
        // The fixed seed repeats the same damage in each run, so a failure can be found again.
        var random = new Random(7);
        for (var i = 0; i < 2000; i++)
        {
            byte[] changed = [.. packed];
            for (var changes = 0; changes < 3; changes++) changed[random.Next(changed.Length)] = (byte)random.Next(256);
            Try(changed);
        }
        // Altered bytes may still unpack to something, but half a list must be refused.
        Assert.Throws<InvalidDataException>(() => Unpack(name, packed[..(packed.Length / 2)]));

        // Only InvalidDataException is swallowed. Any other exception, such as an index out of
        // range, fails the test.
        void Try(byte[] data)
        {
            try { Unpack(name, data); }
            catch (InvalidDataException) { }
        }
    }

    [Fact]
    public async Task A_few_bytes_that_claim_gigabytes_are_refused()
    {
        // No data at all, but 256 * 100,000,000 bytes claimed, which is 25.6 GB.
        var bomb = Write("ATTRIBUTES", stride: 256, count: 100_000_000, packed: []);
        Assert.Contains("Unpacked it is larger than 256 MB", (await Model.TryRead(bomb, "bomb.gltf")).Error);
    }

    private static byte[] Unpack(string name, byte[] packed)
    {
        var (stride, _, numbers, _) = Lists[name];
        var size = name.Split(' ')[^1] switch { "byte" => 1, "short" => 2, _ => 4 };
        // The count is in elements, not numbers: 600 shorts at a stride of 4 make 600 * 2 / 4 =
        // 300. A stride that does not match the type would ask for the wrong length.
        var file = new GltfFile(Write(name, stride, numbers.Length * size / stride, packed), new ModelFile("list.gltf", []));
        // This must come before Find, which then gives the unpacked bytes for the view.
        Meshopt.Unpack(file, CancellationToken.None);
        return [.. file.Find(file.Json["bufferViews"]![0]!)];
    }

    private static byte[] Write(string name, int stride, int count, byte[] packed)
    {
        // Two words mean no filter: "ATTRIBUTES short" has only a mode and a type.
        var words = name.Split(' ');
        var filter = words.Length == 3 ? $", \"filter\": \"{words[1]}\"" : "";
        return new HandMadeModel().Write($$"""
            "extensionsUsed": ["EXT_meshopt_compression"], "extensionsRequired": ["EXT_meshopt_compression"],
            "buffers": [{ "byteLength": {{packed.Length}}, "uri": "data:,{{Convert.ToBase64String(packed)}}" }],
            "bufferViews": [{ "buffer": 0, "extensions": { "EXT_meshopt_compression": { "buffer": 0, "byteLength": {{packed.Length}},
              "byteStride": {{stride}}, "count": {{count}}, "mode": "{{words[0]}}"{{filter}} } } }]
            """);
    }
}
