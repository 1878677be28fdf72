import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isVital, sameFact } from '#memory/facts/compare-facts'
import { truncateMemoryValue } from '#rules/records/fact-length'
import { oneLine } from '#rules/text'

/** What is known of the user, as plain sentences, oldest first. Nothing here saves: the caller does, once. */

export const mostFacts = 60
const mostFormer = 30

/** Taken from the browser, so that it is known of everybody. */
export const languageFact = 'Preferred language:'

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
  /** The user has asked to have it remembered. */
  isWanted?: boolean
}

/** One Chinese sign says as much as several letters. */
const wholeWords = /[\p{Script=Han}\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}]/gu

/** As it is kept; null when it says too little or too much to be a fact. */
export function asFact(text: string): string | null {
  const fact = oneLine(text).replace(/\.+$/, '')
  return fact.replace(wholeWords, '..').length < 8 || fact.length > 200 ? null : truncateMemoryValue(fact)
}

/** True when the fact is new. Which older ones it replaces can't be told from its words: who adds it says so. */
export function addFact(text: string, origin?: Origin): boolean {
  const fact = asFact(text)
  if (fact === null) return false
  const known = state.facts.find((one) => sameFact(one, fact))
  if (known !== undefined) {
    if (origin) note(known, origin)
    const tag = state.factMeta72[known]
    if (tag) tag.last = Date.now()
    return false
  }
  // Only one language holds from now on.
  const before = state.facts.filter((one) => fact.startsWith(languageFact) && one.startsWith(languageFact))
  state.facts.push(fact)
  for (const one of before) retire(one, fact)
  if (origin) note(fact, origin)
  // One for one: of a longer list that came from elsewhere, nothing else goes.
  if (state.facts.length > mostFacts) drop(leastNeeded())
  return state.facts.includes(fact)
}

function note(fact: string, { source, chatId, isWanted }: Origin): void {
  tagFact72(fact, source, chatId)
  if (isWanted) state.factMeta72[fact]!.isWanted = true
}

/** The oldest of those that are trusted least. What the user wanted remembered goes only when there is nothing else. */
function leastNeeded(): string {
  const need = (fact: string) =>
    isVital(fact) || state.factMeta72[fact]?.isWanted ? Number.NEGATIVE_INFINITY : rankOf(factSource72(fact))
  const least = Math.max(...state.facts.map(need))
  return state.facts.find((fact) => need(fact) === least)!
}

/** Without a trace, unlike `retire`. */
export function drop(fact: string): void {
  state.facts = state.facts.filter((one) => one !== fact)
  pruneFactMeta72(fact)
}

/** Nothing tells of it any more, not even what it has replaced. Only the answer still knows it, and brings it back. */
export function forgetFact(fact: string): () => void {
  const { facts, factMeta72, formerFacts85: former } = state
  const place = facts.indexOf(fact)
  const tag = factMeta72[fact]
  const itself = former.filter(({ t }) => t === fact)
  const replaced = former.filter(({ t, by }) => t !== fact && by === fact)
  drop(fact)
  state.formerFacts85 = former.filter(({ t }) => t !== fact)
  for (const one of replaced) delete one.by
  return () => {
    if (place >= 0 && !state.facts.includes(fact)) state.facts.splice(place, 0, fact)
    if (place >= 0 && tag) state.factMeta72[fact] = tag
    state.formerFacts85 = [...state.formerFacts85.filter(({ t }) => t !== fact), ...itself]
    for (const one of replaced) one.by = fact
  }
}

/** It is no longer true, but was. The way back is `restore`. */
export function retire(fact: string, replacement?: string): void {
  if (!state.facts.includes(fact)) return
  state.facts.splice(state.facts.indexOf(fact), 1)
  // Before its source is dropped, since the note names it.
  noteFormer85(fact, replacement)
  pruneFactMeta72(fact)
}

export function restore(fact: string): void {
  const former = state.formerFacts85.find(({ t }) => t === fact)
  if (!former || state.facts.includes(fact)) return
  state.formerFacts85 = state.formerFacts85.filter((one) => one !== former)
  state.facts.push(fact)
  tagFact72(fact, former.s, null)
}

/** Questions about the past are answered from these. The first retirement of a text stands. */
export function noteFormer85(text: string, replacement?: string): void {
  const former = state.formerFacts85
  if (!text || state.facts.includes(text) || former.some(({ t }) => t === text)) return
  former.push({
    t: text,
    at: Date.now(),
    s: factSource72(text),
    ...(replacement && { by: replacement }),
  })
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

/** In whatever words a model may have put it meanwhile, and nothing that was known before. */
export function learntFrom(chat: Chat, message?: Message): string[] {
  const next = chat.messages.find(({ role, ts }) => role === 'user' && ts > (message?.ts ?? 0))
  return state.facts.filter((fact) => {
    const { c, t = 0 } = state.factMeta72[fact] ?? {}
    return c === chat.id && t >= (message?.ts ?? 0) && t < (next?.ts ?? Number.POSITIVE_INFINITY)
  })
}
