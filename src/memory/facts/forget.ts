import { fields, put, state } from '#core/state'
import { save } from '#core/storage'
import { forgetFact, retire } from '#memory/facts/facts'

/** @public The fact is no longer true, but was: questions about the past still find it. */
export function retireFact(text: string): boolean {
  if (!state.facts.includes(text)) return false
  retire(text)
  save()
  return true
}

/** For "Delete" on the screen, which promises that what is gone is used no more, not even as a former value. */
export function deleteFact(text: string): boolean {
  const isKnown = state.facts.includes(text)
  forgetFact(text)
  save()
  return isKnown
}

/** What was learnt in a chat between two moments: the message that said so has been written anew. */
export function unlearn(chatId: string, from: number, until: number): void {
  const isOfThen = (fact: string) => {
    const { s, c, t } = state.factMeta72[fact] ?? {}
    return s === 'user' && c === chatId && t !== undefined && t >= from && t <= until
  }
  const gone = state.facts.filter(isOfThen)
  for (const fact of gone) forgetFact(fact)
  if (gone.length > 0) save()
}

/** Former facts and owed messages go too, or what was cleared would come back. The time zone is a setting. */
export function clearMemory(): void {
  for (const name of cleared) put(state, name, fields[name].first())
  Object.assign(state.longTerm, { identity: '', preferences: '', relationships: '', notes: '' })
  save()
}

const cleared = ['facts', 'factMeta72', 'formerFacts85', 'pendingFacts87'] as const
