namespace System.Runtime.CompilerServices;

/// <summary>Records need this type, which the framework that compilers run their generators on lacks.</summary>
static class IsExternalInit;
