using System.Numerics;
using Kovra.Engine;

/// <summary>
/// A knob that a hand turns by circling its axis. Its angle is a value from 0 to 1, for the scene to bind to something. It is not
/// networked: everybody turns their own.
/// </summary>
[OpenToScripts, OpenToPacks]
public sealed class XRZelkaKnob : Interactable
{
    private const float AllTheWay = 0.999f;

    /// <summary>Metres from the axis within which a hand tells no angle.</summary>
    private const float LeastArm = 0.01f;

    public RotationAxis m_RotationAxis = RotationAxis.Y;
    public RotationDirection m_RotationDirection;
    public Transform? m_RotationPivot;
    public Transform? m_GrabPoint;

    /// <summary>The part that turns to show the value.</summary>
    public Transform? m_Handle;
    public float m_Value;
    public bool m_ClampedMotion = true;
    public float m_MaxAngle = 90;
    public float m_MinAngle = -90;

    /// <summary>Degrees between two notches; 0 for none.</summary>
    public float m_AngleIncrement;
    public float m_RotationSensitivity = 3;

    /// <summary>Degrees a second.</summary>
    public float m_VisualRotationSpeed = 150;

    /// <summary>What a reset of the room restores. Below 0, the value that the scene gave it.</summary>
    public float m_InitialValue = -1;
    [ClosedToScripts] public List<RoomAnimatorReset?> m_LinkedAnimatorResets = [];
    public float m_ShaderThreshold = 0.5f;

    private Interactor? m_Interactor;
    private Vector3 m_LastHandPosition;

    /// <summary>Between the notches. A slow hand would never reach the next one if each frame began at the last.</summary>
    private float _handAngle;
    private float m_TargetAngle;
    private float m_CurrentAngle;
    private float? m_CapturedInitialValue;
    private bool m_HasTriggeredThreshold;
    private bool m_HasReachedMax;

    public enum RotationAxis { X, Y, Z }

    public enum RotationDirection { Both, RightOnly, LeftOnly }

    public SceneEvent<float> onValueChange { get; } = new();

    /// <summary>Once, until the value has been at the threshold again.</summary>
    public SceneEvent onValueBelowThreshold { get; } = new();
    public SceneEvent onReachedMax { get; } = new();

    protected override bool StaysInHand => true;

    public float Value => m_Value;
    public Transform EffectivePivot => m_RotationPivot.OrNone() ?? Transform;
    public Transform EffectiveGrabPoint => m_GrabPoint.OrNone() ?? Handle;

    private Transform Handle => m_Handle.OrNone() ?? Transform;

    private Vector3 LocalAxis => m_RotationAxis switch
    {
        RotationAxis.X => Vector3.UnitX,
        RotationAxis.Y => Vector3.UnitY,
        _ => Vector3.UnitZ,
    };

    public float ValueToRotation() => Scalars.Lerp(m_MinAngle, m_MaxAngle, m_Value);

    public float RotationToValue(float angle) => Scalars.Fraction(m_MinAngle, m_MaxAngle, angle);

    public void SetValueSilently(float val) => m_Value = Math.Clamp(val, 0, 1);

    /// <summary>Turns the handle to a value that was set elsewhere, without events. A hand that holds it knows better.</summary>
    public void ShowValue(float val)
    {
        if (m_Interactor != null) return;
        SetValueSilently(val);
        m_TargetAngle = ValueToRotation();
        TurnHandle(m_TargetAngle);
    }

    /// <summary>With events, but the handle stays as it is.</summary>
    public void ForceSetValue(float val)
    {
        var value = Math.Clamp(val, 0, 1);
        if (Scalars.NearlyEqual(value, m_Value)) return;
        m_Value = value;
        onValueChange.Invoke(value);
        RaiseOnce(onValueBelowThreshold, m_Value < m_ShaderThreshold, ref m_HasTriggeredThreshold);
        RaiseOnce(onReachedMax, m_Value >= AllTheWay, ref m_HasReachedMax);
    }

    public void ResetToInitialState(bool suppressEvents)
    {
        var initial = CaptureInitialValue();
        m_Interactor = null;
        Manager?.EndSelections(this);
        m_HasTriggeredThreshold = false;
        m_HasReachedMax = false;
        m_TargetAngle = Scalars.Lerp(m_MinAngle, m_MaxAngle, initial);
        TurnHandle(m_TargetAngle);
        if (suppressEvents) m_Value = initial;
        else ForceSetValue(initial);
        foreach (var linked in m_LinkedAnimatorResets) linked.OrNone()?.ResetToInitialState();
    }

    protected override void OnCreated()
    {
        CaptureInitialValue();
        AttachPoint = EffectiveGrabPoint;
    }

    protected override void OnStarted() => ResetToInitialState(suppressEvents: true);

    protected override void OnSelectEntered(InteractionEvent happened)
    {
        m_Interactor = happened.Interactor;
        m_LastHandPosition = m_Interactor.Transform.Position;
        _handAngle = m_TargetAngle;
    }

    protected override void OnSelectExited(InteractionEvent happened)
    {
        if (happened.Interactor != m_Interactor) return;
        m_Interactor = null;
        m_TargetAngle = m_CurrentAngle;
        ForceSetValue(RotationToValue(m_CurrentAngle));
    }

    // The value follows the handle that is seen, not the hand.
    protected override void Tick()
    {
        if (!Scalars.NearlyEqual(m_CurrentAngle, m_TargetAngle))
        {
            TurnHandle(Scalars.Towards(m_CurrentAngle, m_TargetAngle, m_VisualRotationSpeed * Time.Delta));
            ForceSetValue(RotationToValue(m_CurrentAngle));
        }
        if (m_Interactor != null) FollowHand(m_Interactor.Transform.Position);
    }

    private static void RaiseOnce(SceneEvent happening, bool holds, ref bool wasRaised)
    {
        var isNew = holds && !wasRaised;
        wasRaised = holds;
        if (isNew) happening.Invoke();
    }

    private float CaptureInitialValue() => m_CapturedInitialValue ??= Math.Clamp(m_InitialValue >= 0 ? m_InitialValue : m_Value, 0, 1);

    private void TurnHandle(float angle)
    {
        m_CurrentAngle = angle;
        Handle.LocalRotation = Rotation.About(LocalAxis, angle);
    }

    private void FollowHand(Vector3 hand)
    {
        var axis = EffectivePivot.ToWorldDirection(LocalAxis);
        var from = (m_LastHandPosition - EffectivePivot.Position).Across(axis);
        var to = (hand - EffectivePivot.Position).Across(axis);
        if (to.Length() < LeastArm) return;
        // A hand that took hold right on the axis counts from where it leaves it.
        if (from.Length() < LeastArm) from = to;

        var turn = Vectors.SignedAngle(from, to, axis) * m_RotationSensitivity;
        if (m_RotationDirection == RotationDirection.RightOnly) turn = MathF.Max(turn, 0);
        if (m_RotationDirection == RotationDirection.LeftOnly) turn = MathF.Min(turn, 0);
        _handAngle += turn;
        if (m_ClampedMotion) _handAngle = Math.Clamp(_handAngle, MathF.Min(m_MinAngle, m_MaxAngle), MathF.Max(m_MinAngle, m_MaxAngle));
        m_TargetAngle = m_AngleIncrement > 0 ? m_AngleIncrement * MathF.Round(_handAngle / m_AngleIncrement) : _handAngle;
        m_LastHandPosition = hand;
    }
}
