import { state } from '#core/state'
import { contentWords, shared } from '#memory/words'
import { truncateMemoryValue } from '#rules/recall'
import { oneLine } from '#rules/text'

/** What is known of the user, as plain sentences, oldest first. Nothing here saves: the caller does, once. */

const mostFacts = 60
const mostFormer = 30

/** The lower the rank, the more a source is trusted. */
export const FACT_RANK72: ReadonlyMap<string, number> = new Map([
  ['user', 0],
  ['unknown', 1],
  ['import', 1],
  ['file', 2],
  ['background', 2],
])

/** Who states a fact, and in which chat. */
export interface Origin {
  source: 'user' | 'import' | 'file' | 'background'
  chatId: string | null
}

/** True when the fact is new. It takes the place of older ones that say something else about the same thing. */
export function addFact(text: string, origin?: Origin): boolean {
  const fact = oneLine(text).replace(/\.+$/, '')
  if (fact.length < 8 || fact.length > 200) return false
  const known = state.facts.find((one) => one.toLowerCase() === fact.toLowerCase())
  if (known !== undefined) {
    if (origin) tagFact72(known, origin.source, origin.chatId)
    const tag = state.factMeta72[known]
    if (tag) tag.last = Date.now()
    return false
  }
  retireWhere((old) => isReplaced(old, fact, origin), fact)
  state.facts.push(truncateMemoryValue(fact))
  if (origin) tagFact72(fact, origin.source, origin.chatId)
  while (state.facts.length > mostFacts) pruneFactMeta72(state.facts.shift())
  return true
}

/** What was derived never outweighs what the user said. */
function isReplaced(old: string, fact: string, origin: Origin | undefined): boolean {
  const isDerived = origin?.source === 'file' || origin?.source === 'background'
  if (isDerived && factSource72(old) === 'user') return false
  const [before, now] = [contentWords(old), contentWords(fact)]
  const same = shared(before, now)
  return same >= 3 && same / (before.size + now.size - same) >= 0.34
}

/** Takes out what is no longer true. The newest go first. */
export function retireWhere(isStale: (fact: string) => boolean, replacement?: string): boolean {
  const stale = state.facts.filter(isStale).reverse()
  for (const fact of stale) retire(fact, replacement)
  return stale.length > 0
}

export function retire(fact: string, replacement?: string): void {
  state.facts.splice(state.facts.indexOf(fact), 1)
  // Before its source is dropped, since the note names it.
  noteFormer85(fact, replacement)
  pruneFactMeta72(fact)
}

/** Questions about the past are answered from these. The first retirement of a text stands. */
export function noteFormer85(text: string, replacement?: string): void {
  const former = state.formerFacts85
  if (!text || state.facts.includes(text) || former.some(({ t }) => t === text)) return
  former.push({ t: text, at: Date.now(), s: factSource72(text), ...(replacement && { by: replacement }) })
  if (former.length > mostFormer) former.splice(0, former.length - mostFormer)
}

/** A source is only ever replaced by a more trusted one. */
export function tagFact72(text: string, source: string, chatId: string | null): void {
  const tag = state.factMeta72[text]
  if (!text || !source || (tag && rankOf(tag.s) <= rankOf(source))) return
  state.factMeta72[text] = { s: source, c: chatId, t: Date.now() }
}

function rankOf(source: string): number {
  return FACT_RANK72.get(source) ?? 0
}

/** Drops the source of one text, or of all texts, that no fact has any more. */
export function pruneFactMeta72(text?: string | null): void {
  const facts = new Set(state.facts)
  for (const key of text == null ? Object.keys(state.factMeta72) : [text]) {
    if (!facts.has(key)) delete state.factMeta72[key]
  }
}

export function factSource72(text: string): string {
  return state.factMeta72[text]?.s || 'unknown'
}

export function factsWithMeta72(): { text: string; source: string }[] {
  return state.facts.map((text) => ({ text, source: factSource72(text) }))
}

const settled = new Set(['USER_STATED', 'USER_CONFIRMED', 'TOOL_VERIFIED'])

/** Any other claim is a proposal, and is told as one. */
export function mayPresentAsFact20(claim?: { status?: string } | null): boolean {
  return settled.has(claim?.status ?? '')
}
