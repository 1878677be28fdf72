import { state } from '#core/state'
import { forgetFact, restore, retire } from '#memory/facts/facts'
import { withoutPreference } from '#memory/facts/learn-by-words'
import { nameOf, withoutName } from '#memory/facts/name-of-user'

/** One thing that is remembered of the user, wherever it is kept. */
export interface Known {
  text: string
  /** These are the user's words, of which no model has made facts yet. */
  isOwed?: true
  /** It is no longer true, or to be forgotten. The answer takes that back. */
  hide(replacement?: string): () => void
}

/** In a fixed order, so that each can be called by its number. */
export function allKnown(): Known[] {
  const { longTerm, facts } = state
  const name = nameOf(longTerm.identity)
  const preferences = longTerm.preferences.split('; ').filter(Boolean)
  return [
    ...(name ? [{ text: `The user's name is ${name}`, hide: hides('identity', withoutName) }] : []),
    ...preferences.map((preference) => ({
      text: `The user's preference: ${preference}`,
      hide: hides('preferences', (all) => withoutPreference(all, preference)),
    })),
    ...facts.map((text) => ({ text, hide: (replacement?: string) => hideFact(text, replacement) })),
  ]
}

/** What the user has said, and a slow model is still to learn from. */
export function allOwed(): Known[] {
  return state.pendingFacts87.map((message) => ({
    text: message.t,
    isOwed: true,
    hide() {
      state.pendingFacts87 = state.pendingFacts87.filter(({ t }) => t !== message.t)
      return () => {
        state.pendingFacts87 = [...state.pendingFacts87, message]
      }
    },
  }))
}

function hides(field: 'identity' | 'preferences', without: (text: string) => string): Known['hide'] {
  return () => {
    const before = state.longTerm[field]
    state.longTerm[field] = without(before)
    return () => {
      state.longTerm[field] = before
    }
  }
}

function hideFact(text: string, replacement?: string): () => void {
  if (!replacement) return forgetFact(text)
  const tag = state.factMeta72[text]
  if (state.facts.includes(text)) retire(text, replacement)
  return () => {
    restore(text)
    if (tag && state.facts.includes(text)) state.factMeta72[text] = tag
  }
}
