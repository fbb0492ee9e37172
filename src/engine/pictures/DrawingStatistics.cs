namespace Kovra.Engine;

/// <summary>What the last frame took the GPU, all cameras and shadows together.</summary>
public record struct DrawingStatistics(int DrawCalls, int Triangles, int Objects);
