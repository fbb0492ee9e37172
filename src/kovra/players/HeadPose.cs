using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Turns a neck and a head gently towards a look. It remembers how far it has come: clips write the bones anew in every
/// frame, and a turn that began from the bones each time would never arrive.
/// </summary>
internal sealed class HeadPose
{
    private Quaternion? _neckInBody;
    private Quaternion? _headInParent;

    /// <summary>The next turn begins from the bones as they stand.</summary>
    public void Forget() => (_neckInBody, _headInParent) = (null, null);

    public void TurnNeck(Transform neck, Transform body, Quaternion wantedInWorld, float blend)
    {
        var toBody = Quaternion.Inverse(body.WorldRotation);
        _neckInBody = Rotation.Slerp(_neckInBody ?? toBody * neck.WorldRotation, toBody * wantedInWorld, blend);
        neck.WorldRotation = body.WorldRotation * _neckInBody.Value;
    }

    /// <summary>On a neck the head nods only so far and never tilts.</summary>
    public void TurnHead(Transform head, Quaternion lookInWorld, float mostPitch, float blend)
    {
        var wanted = lookInWorld;
        if (head.Parent is { } parent)
        {
            var angles = (Quaternion.Inverse(parent.WorldRotation) * lookInWorld).ToAngles();
            wanted = Rotation.FromAngles(Math.Clamp(Rotation.Difference(0, angles.X), -mostPitch, mostPitch), angles.Y, 0);
        }
        _headInParent = head.LocalRotation = Rotation.Slerp(_headInParent ?? head.LocalRotation, wanted, blend);
    }
}
