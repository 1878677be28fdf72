import type { Chat } from '#core/records'
import { state } from '#core/state'
import { allKnown } from '#memory/facts/all-known'
import { holdsSecret, isOpenThing } from '#memory/facts/compare-facts'
import { endsFact } from '#memory/facts/ends-fact'
import { isEverything, knownAs } from '#memory/facts/known-as'
import { findMeant } from '#memory/find-record'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { isQuestion, saysOnly, wantsWords } from '#wishes/answers'
import { isNotToBeForgotten } from '#wishes/chores'
import { isOfOwnWords, isOfTalks } from '#wishes/own-words'
import { keepsOnlyThis, meansTold, pointsBack } from '#wishes/pointing'
import { isPrivate } from '#wishes/private'
import { is, said, says } from '#wishes/said'
import { factIn } from '#wishes/things'
import { firstWord, isToldAsOrder } from '#wishes/told'
import type { Wish } from '#wishes/wish'

export const remember: Wish = {
  name: 'remember',
  quotes: () => ['what'],
  told: { what: 'a lasting fact' },
  isCommon: true,
  // "Remember that": a model puts what was told into words of its own.
  namesItself: keepsOnlyThis,
  keeps: 'fact',
  offer: 'Remember this',
  isPossible: (_, message) => !isPrivate(message),
  signs: ['know'],
  isNear: (_, message) => setsRule(message) && !says(message, 'aloud', 'voice', 'look', 'effort'),
  // "From now on answer shorter" holds in the next chat too.
  hint: (message) => (setsRule(message) ? 'How you are to answer from now on is something to remember.' : ''),
  sure: ['know what'],
  heads: ['= know these it'],
  // "Remember to call" is something to do, and "Can you remember names?" only asks.
  isSure: ({ what = '', head = '', know = head }, clause) =>
    what.length > 2 &&
    !pointsBack(what) &&
    !isOfKind(clause) &&
    // "Remember: buy milk, call Ann"
    !(head && is(firstWord(what), 'chore')) &&
    !goesOnBehindPlease(what) &&
    // "Remember that one for my brother"
    !meansTold(`${/\S+$/.exec(know)?.[0]} ${what}`) &&
    // "Merk dir eins, Freundchen"
    (/(?:that|dass|que|che)$/i.test(know) || /[:：]|\d/.test(clause) || says(clause, 'own')) &&
    !isOpenThing(what) &&
    // "… that he can't have nuts": who that is was said before.
    !is(firstWord(what), 'person') &&
    !isNotToBeForgotten({ know, what }) &&
    !/^(?:to|zu|de|d'|a)\s/i.test(what) &&
    !(/[?？]\s*$/.test(clause) && !/(?:that|dass|que|che)$|:/i.test(know)),
  order: ({ what }) => ({ intent: 'chat', memory: { action: 'remember', what: factIn(what) } }),
}

export const forget: Wish = {
  name: 'forget',
  told: { what: 'what to forget' },
  isCommon: true,
  offer: 'Forget it',
  isFinal: () => true,
  // "Forget the nuts, I'll bring bread" is said of a party.
  ends: () => ({ by: ['drop', 'take'], of: 'what' }),
  signs: ['drop'],
  sure: ['drop what', 'drop it?'],
  isSure: ({ what }, _, chat) => (what ? says(what, 'own') && knownAs(what).length > 0 : justRemembered(chat) !== ''),
  // "Forget all that, and tell me a joke" goes on to something else.
  isPossible({ what = '' }, message) {
    if (saysOnly(what, 'all')) return isEverything(what, message)
    const known = what ? knownAs(what) : []
    return known.length === 0 || known.some(({ text }) => endsFact(text, message))
  },
  unmet(found) {
    const { what = '' } = found
    if (!what || saysOnly(what, 'all') || knownAs(what).length > 0) return null
    const there = allKnown()
      .map(({ text }) => text)
      .filter((text) => !holdsSecret(text))
      .map((title) => ({ title }))
    return { names: [what], there: there.slice(-mostFacts), meant: ([fact = what]) => ({ ...found, what: fact }) }
  },
  order: ({ what }, _, chat) => ({
    intent: 'chat',
    memory: { action: 'forget', what: what || justRemembered(chat) },
  }),
}

export const recall: Wish = {
  name: 'recall',
  brief: 'earlier chats',
  told: { what: 'what to find of what was said in earlier chats' },
  signs: ['before', 'chats', 'search talk', 'find talk'],
  isNear: (_, message) => says(message, 'search') && isOfOwnWords(message),
  sure: ['me', 'search/show? chats what', '*'],
  // "Are my chats safe?" speaks of the app, and of nothing that was said there.
  isSure: ({ me, chats, search, show, what }, clause) =>
    (me ?? chats) !== undefined
      ? !says(clause, 'restore', 'shelve') && ((me ?? search ?? show) !== undefined || tellsOfWhat(what))
      : soughtInChats(clause) !== '' || (says(clause, 'before') && wantsWords(clause)),
  reads: () => true,
  order({ me, what }, clause) {
    // What stands in a note that no model is shown, none could find in the chats.
    const [secret, ...others] = me || !what ? [] : findMeant(liveNotes(state.notes74).filter(isSecretNote), what)
    if (secret && others.length === 0) return { intent: 'note_action', note105: { action: 'read', note: secret.id } }
    return {
      intent: 'question',
      memory: { action: 'recall', what: me ? '' : soughtInChats(clause) || (what ?? clause) },
    }
  },
}

/** "Search in my chats when I leave for Lisbon": a question, which is no name of a thing. */
function soughtInChats(clause: string): string {
  const [first, ...others] = said(clause).pieces
  if (!is(first, 'search')) return ''
  const next = others.find((piece) => !is(piece, 'little'))
  // "Search for the phone number I gave you"
  const lead = isOfTalks(clause) ? first : is(next, 'chats') ? next : undefined
  return lead ? clause.slice(lead.end).replace(/^[\s,:：，]+/, '') : ''
}

/** "My chats about Lisbon" */
const tellsOfWhat = (what = ''): boolean => what === '' || is(said(what).pieces[0], 'about')

/** "Forget that", right after "Remember that …" */
function justRemembered(chat?: Chat): string {
  const { action, what = '' } = chat?.conv20?.lastUnderstanding20?.memory ?? {}
  return action === 'remember' && knownAs(what).length > 0 ? what : ''
}

/** "From now on answer shorter", "Please never translate Windfang". "I always forget it" is none. */
const setsRule = (message: string): boolean =>
  says(message, 'lasting') ||
  (says(message, 'always') &&
    (says(message, 'begs') || is(firstWord(message), 'always') || isToldAsOrder(message)) &&
    !isQuestion(message))

const mostFacts = 30

/** "… Mum is allergic to nuts please, I'm looking for a cake": what stands behind it is told, and not to be remembered with it. */
const goesOnBehindPlease = (what: string): boolean => {
  const { pieces } = said(what)
  const at = pieces.findIndex((piece) => is(piece, 'please') && !is(piece, 'thanks', 'little'))
  return at > 0 && pieces.slice(at + 1).filter((piece) => !is(piece, 'end', 'please')).length > 2
}

/** "Remember as a task: call Ann" and "… in my notes that …" say what it is to become, and that is no fact. */
function isOfKind(clause: string): boolean {
  const { pieces } = said(clause)
  const behind = pieces.slice(pieces.findIndex((piece) => is(piece, 'know')) + 1)
  const at = behind.findIndex((piece) => is(piece, 'notes', 'idea', 'task', 'goal', 'keep'))
  const before = behind.slice(0, Math.max(0, at))
  return before.some((piece) => is(piece, 'within')) && before.every((piece) => is(piece, 'little', 'within', 'own'))
}
