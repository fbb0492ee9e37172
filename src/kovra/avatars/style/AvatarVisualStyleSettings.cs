public enum AvatarVisualStyle { Default = 0, Realistic = 1, Cartoon = 2 }

/// <summary>How all avatars are drawn. Read from the resource "AvatarVisualStyleSettings", if there is one.</summary>
public sealed class AvatarVisualStyleSettings
{
    public AvatarVisualStyle style = AvatarVisualStyle.Cartoon;

    /// <summary>The name of a shader to take the place of the usual one of the cartoon style.</summary>
    public string? cartoonShader;
}
