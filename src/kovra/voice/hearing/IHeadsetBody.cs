using Kovra.Engine;

/// <summary>A player whose head moves apart from its root. It hears, is heard and enters zones where that head is.</summary>
public interface IHeadsetBody
{
    /// <summary>The user's eyes. Null on every copy but the owner's.</summary>
    Transform? CameraAnchor { get; }

    /// <summary>The head that the others see.</summary>
    Transform? Head { get; }

    /// <summary>On the floor.</summary>
    Transform RigRoot { get; }

    bool IsTabletVisible { get; }
}
