using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// What surrounds a scene: the sky, the light that comes from it, and the air in between. The first active one of the
/// loaded scenes counts.
/// </summary>
[OpenToPacks]
public sealed class Atmosphere : Behaviour
{
    internal static readonly Material DefaultSky = new(Shaders.GradientSky);

    /// <summary>The sky that cameras show and that lights the scene. Null for the soft daylight that comes with Kovra.</summary>
    public Material? Sky
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            RefreshLight();
        }
    }

    /// <summary>How much of the sky's light reaches the scene.</summary>
    public float SkyLight { get; set; } = 1;

    /// <summary>Soft light that is everywhere indoors, as from many hidden lamps. Unlike lamps it costs nothing while drawing.</summary>
    public Color FillLight { get; set; } = Color.Black;

    /// <summary>Seen in the distance. With no opacity the fog takes the sky's own colour.</summary>
    public Color FogColor { get; set; } = Color.Clear;

    /// <summary>The share of light that is lost on each metre; 0 for clear air.</summary>
    public float FogDensity { get; set; } = 0.004f;

    /// <summary>How bright the whole picture is.</summary>
    public float Exposure { get; set; } = 1;

    /// <summary>
    /// The box around this object in which walls keep out the sky and throw back light. It is then measured once, and finer
    /// the smaller it is. Without a size the box goes along with the viewer.
    /// </summary>
    public Vector3 RoomSize { get; set; }

    /// <summary>There are no walls to speak of: the sky lights everything alike, and nothing has to be measured.</summary>
    public bool OpenAir { get; set; }

    /// <summary>The light indoors stays as it was last measured: for while walls are hidden that will come back.</summary>
    [NotInScenes] public bool HoldsRoomLight { get; set; }

    /// <summary>The one that counts now. When the scenes have none, the active scene gets one.</summary>
    public static Atmosphere Current => Find() ?? new SceneObject("Atmosphere").Add<Atmosphere>();

    /// <summary>Takes the light from the sky anew. Needed after a change inside the sky's material or picture.</summary>
    public void RefreshLight() => SkyVersion++;

    internal int SkyVersion { get; private set; }

    internal Material SkyToShow => Sky.OrNone() ?? DefaultSky;

    internal static Atmosphere? Find()
    {
        foreach (var list in World.Current.Index.Of(typeof(Atmosphere)))
            foreach (var component in list)
                if (component.IsActive) return (Atmosphere)component;
        return null;
    }
}
