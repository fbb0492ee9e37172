using Kovra.Engine;

/// <summary>A part of a room whose seats share 360 films.</summary>
public sealed class Cinema360Zone : Behaviour
{
    public Network360VideoController? videoController;
}
