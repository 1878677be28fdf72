export interface RunVerdict {
  verdict: 'success' | 'failed' | 'unverified'
  reason: string
}

/** Only the exit status counts: a command that has printed something may still have failed. */
export function judgeRunResult(
  result: { exitCode?: number | null; code?: number | null } | null | undefined,
): RunVerdict {
  const status = result?.exitCode ?? result?.code ?? null
  if (status === null) return { verdict: 'unverified', reason: 'no exit status reported' }
  return { verdict: String(status) === '0' ? 'success' : 'failed', reason: `exit ${status}` }
}
