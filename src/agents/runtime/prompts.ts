import { guard } from '#core/guard'
import { isRecord, listOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

/** What changes least stands first: a model's server can then keep what it has read of the last prompt. */
export const PROMPT_TIERS = [
  'agent-system',
  'team-files',
  'memory',
  'channel',
  'persona',
  'workspace',
  'facts',
  'volatile',
] as const

export interface PromptPart {
  text: string
  tier?: (typeof PROMPT_TIERS)[number]
  /** It seldom changes. Counts where no tier is given. */
  stable?: boolean
}

export function orderPromptParts<Part extends PromptPart>(parts: readonly Part[]): Part[] {
  const filled = listOf(parts).filter((part) => isRecord(part) && textOf(part.text).trim() !== '') as Part[]
  return filled.sort((one, other) => rankOf(one) - rankOf(other))
}

function rankOf({ tier, stable }: PromptPart): number {
  const rank = PROMPT_TIERS.indexOf(tier!)
  return rank >= 0 ? rank : PROMPT_TIERS.indexOf(stable ? 'memory' : 'volatile')
}

export function assembleSystemPrompt(parts: readonly PromptPart[]): string {
  return orderPromptParts(parts)
    .map(({ text }) => textOf(text).trim())
    .join('\n\n')
}

export interface SmallAnswer {
  text: string | null
  model: string | null
  tried: string[]
}

type Attempt = (model: string, purpose: string) => Promise<string | null | undefined>

/** A small question beside the conversation: the cheap model first, then the usual one, and that one once more. */
export async function auxCallWithFallback(
  attempt: Attempt,
  cheapModel: string | null,
  primaryModel: string | null,
  purpose = 'aux',
): Promise<SmallAnswer> {
  const tried: string[] = []
  const ask = async (model: string) => {
    const text = textOf(await guard('Asking a small question', async () => attempt(model, purpose), null))
    return text.trim() ? text : null
  }
  for (const model of [cheapModel, primaryModel]) {
    if (!model || tried.includes(model)) continue
    tried.push(model)
    const text = await ask(model)
    if (text) return { text, model, tried }
  }
  const text = primaryModel && (await ask(primaryModel))
  return text
    ? { text, model: primaryModel, tried: [...tried, `${primaryModel} (retry)`] }
    : { text: null, model: null, tried }
}

/** The message stands there as a text to be named, so that no model takes it for a question to itself. */
export function titlePrompt(firstMessage: string): string {
  return `Here is the first message of a conversation. Reply with only a short title for it, at most 100 characters, no quotes, no preamble, no explanation.\n\n${cut(textOf(firstMessage), 2000)}`
}

const longestTitle = 100
const opening = "(?:here is|here's|the title is|sure|of course)"
const commentary = new RegExp(`^${opening}\\b`, 'i')
/** "Here is a title:" and "Sure!" */
const leadIn = new RegExp(`^${opening}\\b(?:[^:]*:|\\W*$)`, 'i')

/** The title in a model's answer, which may say more than that. Empty where there is none. */
export function cleanTitle(raw: unknown): string {
  const lines = textOf(raw)
    .replace(/\[TOOL[^\]]*\]/gi, '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  // "Sure-fire pancakes" is a title all the same, when nothing else is said.
  const line = lines.find((each) => !commentary.test(each)) ?? lines.map((each) => each.replace(leadIn, '')).join(' ')
  const title = line.replace(/^["'“”\s]+/, '').replace(/["'“”\s]+$/, '')
  if (title.length <= longestTitle) return title
  const start = cut(title, longestTitle)
  return start.replace(/\s+\S*$/, '') || start
}

export type Naming = { ok: true; title: string } | { ok: false; reason: 'no-chat' | 'empty-title' | 'title-changed' }

/** Names a chat, unless somebody has done so while the model was thinking. */
export function titleRaceGuard(
  chat: { title?: string; updated?: number } | null | undefined,
  expectedTitle: string,
  newTitle: unknown,
): Naming {
  if (typeof chat !== 'object' || chat === null) return { ok: false, reason: 'no-chat' }
  const title = cleanTitle(newTitle)
  if (!title) return { ok: false, reason: 'empty-title' }
  if (textOf(chat.title) !== textOf(expectedTitle)) return { ok: false, reason: 'title-changed' }
  chat.title = title
  chat.updated = Date.now()
  return { ok: true, title }
}
