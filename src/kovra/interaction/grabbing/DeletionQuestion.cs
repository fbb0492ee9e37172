using Kovra.Engine;

/// <summary>
/// Asks a desktop user who has pressed the delete key. It lies beside one that moves things, and also takes what the dot only
/// rests on. Any other key or click, and another thing, end the question.
/// </summary>
[Requires(typeof(AsksFirst))]
public sealed class DeletionQuestion : Behaviour
{
    private Windows_InteractionSystem? _hand;
    private (Component?, string) _target;

    private AsksFirst Question => Find<AsksFirst>()!;

    public void Press()
    {
        EndIfOver();
        _target = _hand!.DeletionTarget;
        Question.Press();
    }

    protected override void OnStarted()
    {
        _hand = SceneObject.FindInParents<Windows_InteractionSystem>();
        if (_hand != null) Question.Confirmed.AddListener(_hand.Delete);
    }

    protected override void LateTick() => EndIfOver();

    private void EndIfOver()
    {
        var isOtherKey = Input.State.AnyWentDown && !Input.WentDown(Config.deleteKey);
        if (isOtherKey || _hand?.DeletionTarget != _target) Question.Withdraw();
    }
}
