import { foldPrintSync, NO_PRINT } from '#rules/hash'
import { safely, textOf } from '#rules/text'

/** A message of a model call. Its size is the length of its JSON text. */
export interface Turn {
  role?: unknown
  content?: unknown
  [field: string]: unknown
}

export type Turns = readonly Turn[]

/** How long the turns of one call may be together, in characters. */
export const CONTEXT_BUDGET = 160_000

/** The print to keep. Pages that are not served securely have no digest and get the short one. */
export async function foldPrint(turns: unknown): Promise<string> {
  try {
    const bytes = new TextEncoder().encode(JSON.stringify(turns ?? []))
    const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
    return `sha256:${Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')}`
  } catch {
    return foldPrintSync(turns)
  }
}

export type FoldCheck = { ok: true } | { ok: false; reason: string }

const changed = { ok: false, reason: 'fold span changed since the print was taken' } as const

const failed = { ok: false, reason: 'fold print failed' } as const

/** Whether the turns are still those that were summed up. Only for prints of `foldPrintSync`. */
export function applyFold(turns: unknown, print?: string | null): FoldCheck {
  return safely(() => {
    if (!print) return { ok: true }
    if (print.startsWith('sha256:')) return { ok: false, reason: 'sha256 prints need verifyFold' }
    const now = foldPrintSync(turns)
    if (now === NO_PRINT) return failed
    return now === print ? { ok: true } : changed
  }, failed)
}

/** The same for prints of `foldPrint`. */
export async function verifyFold(turns: unknown, print: string): Promise<FoldCheck> {
  const now = await foldPrint(turns)
  if (now === NO_PRINT) return failed
  return now === print ? { ok: true } : changed
}

export interface FoldArchive {
  kind: 'fold-archive'
  at: number
  foldPrint: string
  turns: Turn[]
}

/** Folded turns go into the chat's log and are never dropped. */
export function archiveFolded(
  turns: Turns | null | undefined,
  print: string | null | undefined,
  now: number,
): FoldArchive {
  return {
    kind: 'fold-archive',
    at: now,
    foldPrint: print || foldPrintSync(turns),
    turns: safely(() => JSON.parse(JSON.stringify(turns ?? [])), [...(turns ?? [])]),
  }
}

export interface Fit {
  turns: Turn[]
  /** How many turns were changed or removed. */
  folded: number
  note: string
}

const FOLD_NOTE = '[Older parts…]'

const IMAGES_KEPT = 3

const LONG_READ = 400

/** Makes old images, old page reads and, at last, the turns before the user's first one give way to the budget. */
export function fitContext(turns: Turns | null | undefined, budget?: number): Fit {
  const given = [...(turns ?? [])]
  return safely(() => fitted([...given], budget || CONTEXT_BUDGET), { turns: given, folded: 0, note: '' })
}

function fitted(turns: Turn[], budget: number): Fit {
  const sizes = turns.map(sizeOf)
  let total = sizes.reduce((sum, size) => sum + size, 0)
  if (total <= budget) return { turns, folded: 0, note: '' }

  let folded = 0
  const replace = (at: number, content: string) => {
    turns[at] = { ...turns[at], content }
    const size = sizeOf(turns[at])
    total += size - sizes[at]!
    sizes[at] = size
    folded += 1
  }
  const texts = () => turns.map(({ content }) => (typeof content === 'string' ? content : ''))

  const withImages = [...texts().entries()].filter(([, text]) => /\[image[ :]/i.test(text))
  for (const [at, text] of withImages.slice(0, -IMAGES_KEPT)) replace(at, withoutImages(text))

  for (const [at, text] of texts().entries()) {
    if (total <= budget) break
    if (text.length > LONG_READ && /^(?:window|page|snapshot)/i.test(text))
      replace(at, `${text.split('\n', 1)[0]}\n${FOLD_NOTE}`)
  }

  // System turns at the start are the prompt, which must stay.
  const afterPrompt = turns.findIndex(({ role }) => role !== 'system')
  const firstUser = turns.findIndex(({ role }) => role === 'user')
  if (total > budget && turns.length > 2 && firstUser > afterPrompt) {
    folded += firstUser - afterPrompt
    turns.splice(afterPrompt, firstUser - afterPrompt, { role: 'system', content: FOLD_NOTE })
  }
  return { turns, folded, note: folded ? FOLD_NOTE : '' }
}

export function sizeOf(value: unknown): number {
  return JSON.stringify(value).length
}

/** Only up to the last closing bracket: each "[image" after it would be searched to the end for nothing. */
function withoutImages(text: string): string {
  const end = text.lastIndexOf(']') + 1
  return text.slice(0, end).replace(/\[image[^\]]*\]/gi, '[image: older image removed]') + text.slice(end)
}

export interface PrunedResult {
  text: string
  pruned: boolean
  /** Whole characters, as everywhere in this rule: an emoji is one. */
  originalChars: number
}

const LONGEST_RESULT = 8192

const HEAD = 4096

const TAIL = 1024

/** Head and tail of a long tool result. The caller keeps the whole in the log. */
export function pruneToolResult(result: unknown): PrunedResult {
  return safely(
    () => {
      const text = textOf(result)
      const originalChars = characterCount(text)
      if (originalChars <= LONGEST_RESULT) return { text, pruned: false, originalChars }
      // No character has more than two units.
      const head = Array.from(text.slice(0, 2 * HEAD))
        .slice(0, HEAD)
        .join('')
      const tail = Array.from(text.slice(-2 * TAIL))
        .slice(-TAIL)
        .join('')
      const omitted = originalChars - HEAD - TAIL
      return {
        text: `${head}\n[… ${omitted} characters omitted — the full result is kept in the log …]\n${tail}`,
        pruned: true,
        originalChars,
      }
    },
    { text: String(result), pruned: false, originalChars: 0 },
  )
}

function characterCount(text: string): number {
  let count = 0
  for (const _ of text) count += 1
  return count
}

/** A tool result is a message of its own, never text inside an assistant's turn. */
export function liftToolResult(turn: Turn | null | undefined): Turn {
  return safely<Turn>(
    () => {
      if (turn?.role === 'tool') return turn
      return {
        role: 'tool',
        content: textOf(turn?.toolResult === undefined ? turn?.content : turn.toolResult),
        tool_call_id: textOf(turn?.tool_call_id || turn?.id),
      }
    },
    { role: 'tool', content: '' },
  )
}

const producers = ['user', 'model', 'tool', 'system'] as const

export type Producer = (typeof producers)[number]

/** Writes into the message who made it, so that nobody has to guess it from its place. */
export function attributeMessage<M extends object>(
  message: M | null | undefined,
  producer: string,
): M & { producer20?: Producer } {
  const target: M & { producer20?: Producer } = message ?? ({} as M)
  return safely(() => {
    target.producer20 = producers.find((known) => known === producer) ?? 'model'
    return target
  }, target)
}
