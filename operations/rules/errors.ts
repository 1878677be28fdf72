import { cut, safely } from '#rules/text'

/** Call sites name area and cause, never a sentence. Every line has at most 60 characters. */
export const ERROR_TABLE: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  CHAT: {
    empty: 'The answer came back empty — try again.',
    down: 'Every answering service missed it — try again in a moment.',
    slow: 'That took too long — try again.',
  },
  BUILD: {
    failed: 'The build failed — see the job card for the reason.',
    invalid: 'The plan was not valid — nothing was written.',
    verify: 'The build finished but did not pass its checks.',
  },
  PROVIDER: {
    auth: 'That provider refused its key.',
    budget: 'That provider is out of budget.',
    rate: 'That provider is rate limiting — try again shortly.',
    down: 'That provider is having trouble.',
  },
  SEARCH: {
    empty: 'No results came back for that search.',
    down: 'Search is unavailable right now.',
  },
  FILE: {
    big: 'That file is too large to send.',
    unreadable: 'That file could not be read.',
    missing: 'That file is no longer there.',
  },
  VOICE: {
    mic: 'The microphone is not available right now.',
    stt: 'I could not hear that clearly — try again.',
    tts: 'Reading aloud is unavailable right now.',
  },
  SCHED: {
    missed: 'That reminder was missed and will not repeat.',
    conflict: 'That time clashes with an existing reminder.',
  },
  STORE: {
    corrupt: 'Saved data was damaged — the old copy was kept aside.',
    full: 'There is no room to save that — free some space.',
  },
  UI: { unknown: 'Something went wrong — try again.' },
}

const areas = new Map(Object.entries(ERROR_TABLE).map(([area, causes]) => [area, new Map(Object.entries(causes))]))
const unknownLine = ERROR_TABLE.UI!.unknown!

/** The line for a code such as "BUILD.failed". An unknown cause keeps the wording of its area. */
export function errorLine(code?: string): string {
  const [area, cause] = String(code ?? '').split('.', 2)
  const causes = areas.get(area!)
  if (!causes) return unknownLine
  return causes.get(cause ?? '') ?? causes.get('unknown') ?? [...causes.values()][0]!
}

/**
 * What a secret looks like in a message. A key begins at the beginning of a word, or "task-manager" would be one;
 * longer keys are caught by the last row wherever they begin.
 */
const secretShapes: readonly (readonly [RegExp, string])[] = [
  [/(?<![A-Za-z0-9])sk-[\w-]{8,}/g, '[key]'],
  [/(bearer\s+)[\w.-]{8,}/gi, '$1[key]'],
  [/[\w-]{32,}/g, '[token]'],
]

export function redactText(text: string): string {
  return safely(
    () => secretShapes.reduce((masked, [shape, mask]) => masked.replace(shape, mask), text ?? ''),
    '[redacted]',
  )
}

export interface DiagnosticDetails {
  code?: string
  at?: number
  message?: string
  attempts?: number
  extra?: string
}

/** What the user may copy into a report: codes, counts and masked text, never a secret. */
export function buildDiagnostics(details: DiagnosticDetails, now: number): string {
  // Masked before it is cut: a shortened key no longer looks like one.
  const excerpt = (text = '') => cut(redactText(text), 200)
  return safely(() => {
    const lines = [
      'Vexora',
      `code: ${details.code || 'UI.unknown'}`,
      `when: ${new Date(details.at ?? now).toISOString()}`,
      `message: ${excerpt(details.message)}`,
      `attempts: ${details.attempts ?? 1}`,
    ]
    if (details.extra) lines.push(`extra: ${excerpt(details.extra)}`)
    return lines.join('\n')
  }, 'Vexora diagnostics unavailable.')
}
