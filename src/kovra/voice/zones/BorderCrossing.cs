using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The last step of the own player over the border of a realm or a voice zone. A head is never still: somebody in a headset who
/// stands on the border would come and go with every breath. So the way back takes a step.
/// </summary>
internal sealed class BorderCrossing
{
    private const float StepMetres = 0.2f;

    private int? _from;
    private int? _to;
    private Vector3 _place;

    /// <returns>False for a mere sway.</returns>
    public bool TryCross(NetworkObject player, int? from, int to)
    {
        var place = VoiceZoneManager.GetPlayerZoneSamplePosition(player);
        var goesBack = _from == to && _to == from && Vector3.Distance(place, _place) < StepMetres;
        if (goesBack && player.Find<IHeadsetBody>() != null) return false;
        (_from, _to, _place) = (from, to, place);
        return true;
    }
}
