using Kovra.Engine;

/// <summary>Marks a text field that a phone's keyboard may cover. The lobby removes it on every other device.</summary>
[Requires(typeof(TextField))]
public sealed class MobileInputFieldOverlayTrigger : Behaviour;
