/*
 * Does the unpacking in the guarded process that Draco.Ask starts: it reads the glTF file put
 * together there and answers with two lists for each mesh, corners and then values. Draco.PutBack
 * takes them in this same order, so both sides must change together.
 */
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>Tells <see cref="Draco"/> of each part the corners, and what its vertices have as x.</summary>
internal sealed unsafe class DracoWorker : IGuardedWorker
{
    private const int Corners = 3;

    public byte[] Answer(byte[] request, Func<string, byte[]?> readFile)
    {
        Assimp.Load();
        var scene = Assimp.Read(Draco.FileName, steps: 0, options: 0, readFile);
        var answer = new MemoryStream();
        for (var i = 0; i < scene->MeshCount; i++)
        {
            var mesh = scene->Meshes[i];
            var (corners, values) = (new uint[mesh->FaceCount * Corners], new uint[mesh->VertexCount]);
            // Corners of all faces lie in one row: corner 7 is number 1 of face 2, as 7 / 3 = 2
            // and 7 % 3 = 1.
            for (var corner = 0; corner < corners.Length; corner++)
                corners[corner] = mesh->Faces[corner / Corners].Vertices[corner % Corners];
            for (var vertex = 0; vertex < values.Length; vertex++) values[vertex] = mesh->Places[vertex].X;
            foreach (var list in new[] { corners, values })
            {
                answer.Write(BitConverter.GetBytes(list.Length));
                answer.Write(MemoryMarshal.AsBytes<uint>(list));
            }
        }
        return answer.ToArray();
    }
}
