using System.Text;
using System.Text.RegularExpressions;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// The numbers of a block of uniforms on the GPU. Where <see cref="Gpu.ReadsUniformsSlowly"/>, the same memory is a
/// texture too, and pixels take their values from there, four at a time.
/// </summary>
internal sealed partial class ValueBlock(Gpu gpu, int place, int unit) : IDisposable
{
    /// <summary>A longer list is read by an index that changes, and a copy of it would have to be made for each pixel.</summary>
    private const int LongestCopiedList = 16;

    private readonly uint _buffer = gpu.GL.GenBuffer(), _texture = gpu.ReadsUniformsSlowly ? gpu.GL.GenTexture() : 0;

    /// <summary>
    /// What has to follow the declaration of a block, so that its names stand for copies. They are filled from the
    /// texture NAMEValues by the function copyNAME(); the driver drops those that nobody reads.
    /// </summary>
    public static string DeclareCopies(string block, string declaration)
    {
        var (text, copying) = (new StringBuilder($"uniform samplerBuffer {block}Values;\n"), new StringBuilder());
        var numbers = 0;
        foreach (Match member in Member().Matches(declaration))
        {
            var (type, name, list) = (member.Groups["type"].Value, member.Groups["name"].Value, member.Groups["length"]);
            var groups = list.Success ? int.Parse(list.Value) : type == "mat4" ? 4 : 1;
            if (groups <= LongestCopiedList)
            {
                text.Append($"#define {name} copyOf{name}\n{member.Value.Trim()}\n");
                for (var i = 0; i < groups; i++)
                    copying.Append($"{name}{(list.Success || groups > 1 ? $"[{i}]" : "")} = texelFetch({block}Values, {numbers / 4 + i})")
                        .Append(type == "float" ? $"[{numbers % 4}];\n" : ";\n");
            }
            numbers += type == "float" ? 1 : groups * 4;
        }
        return $"{text}void copy{block}() {{\n{copying}}}\n";
    }

    public void Write<T>(ReadOnlySpan<T> values, BufferUsageARB usage) where T : unmanaged
    {
        gpu.GL.BindBuffer(BufferTargetARB.UniformBuffer, _buffer);
        gpu.GL.BufferData(BufferTargetARB.UniformBuffer, values, usage);
        if (_texture == 0) return;
        BindTexture();
        gpu.GL.TexBuffer(TextureTarget.TextureBuffer, SizedInternalFormat.Rgba32f, _buffer);
    }

    public void Bind()
    {
        gpu.GL.BindBufferBase(BufferTargetARB.UniformBuffer, (uint)place, _buffer);
        if (_texture != 0) BindTexture();
    }

    public void Dispose()
    {
        gpu.GL.DeleteTexture(_texture);
        gpu.GL.DeleteBuffer(_buffer);
    }

    private void BindTexture()
    {
        gpu.GL.ActiveTexture(TextureUnit.Texture0 + unit);
        gpu.GL.BindTexture(TextureTarget.TextureBuffer, _texture);
    }

    [GeneratedRegex(@"^ +(?<type>float|vec4|mat4) (?<name>\w+)(\[(?<length>\d+)\])?;", RegexOptions.Multiline)]
    private static partial Regex Member();
}
