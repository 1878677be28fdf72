import { isApart } from '#memory/goals/goal-wishes'
import { changeAtHand, gottenIn, isGotten, isUsedUp, priceBehind, tellsOfList } from '#memory/lists/list-at-hand'
import {
  eachTask,
  findsThings,
  isAllOfIt,
  isOfTalk,
  isPlainList,
  listOrder,
  listsThere,
  mayBeSeveral,
  renamed,
  unmetList,
  unmetOnList,
} from '#memory/lists/list-orders'
import { stillThat, withoutAmounts } from '#memory/lists/more-of-line'
import { isKeptHere } from '#memory/record-wishes'
import { isUnlisted } from '#rules/language/languages'
import { wordsShared } from '#rules/language/titles'
import { isQuestion, saysOnly } from '#wishes/answers'
import { leansOnTalk } from '#wishes/leans-on-talk'
import { saying, sayingOf } from '#wishes/patterns'
import { endsInIt, pointsBack } from '#wishes/pointing'
import { folded, is, type Piece, said, says } from '#wishes/said'
import { namesOutside } from '#wishes/services'
import { partsIn } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

const changesThing = /^(?:change|replace|update|edit|swap)/i
const thingForThing = /^(.+?)\s+(?:to|with|→|->|=>|zu|durch|por|par|door)\s+(.+)$/i

export const list: Wish = {
  name: 'list',
  told: {
    list: 'its name',
    way: 'add, remove, show, rename',
    what: 'things, or a new name',
  },
  // “Delete” would be a way that no list has, and put “all” on it.
  settles(found) {
    const { way = '', what } = found
    // "Eggs too", "oh and 2 lemons": no list is called like the only thing on it.
    const thing = folded(what ?? '').replace(/^[\d.,/½¼¾\s]+/, '')
    if (way === 'add' && thing && thing === folded(found.list ?? '')) return { ...found, list: 'list' }
    // “Change | 2 m to 3 m”: no list has that way either.
    if (changesThing.test(way)) {
      const [, former = withoutAmounts(what ?? ''), now = what] = thingForThing.exec(what ?? '') ?? []
      // Who swaps beer for 2 wines wants no "beer 2 wines".
      const whole = now && (/^(?:replace|swap)/i.test(way) && withoutAmounts(now) ? now : stillThat(former, now))
      return { ...found, way: 'add', ...(whole && { what: whole }), ...(former && { former }) }
    }
    if (/^(?:clear|empty)/i.test(way)) return { ...found, way: 'remove', what: what || 'all' }
    // “Check | milk”, of "is there milk on it?", takes nothing off.
    if (/^check$/i.test(way)) return { ...found, way: 'show' }
    // “Done | milk”: what is got goes from the list.
    return /^(?:remove|delete|done|tick|check|bought|got)/i.test(way) ? { ...found, way: 'remove' } : found
  },
  asSaid(found, message, all) {
    const { way, what = '' } = found
    // "No napkins left, get 2 packs": these take their place.
    const isAlone = all.every((one) => one === found || wordsShared(one.what ?? '', what) === 0)
    if (way === 'remove') return isAlone && isUsedUp(found, message) ? { ...found, way: 'add' } : found
    return way === 'add' && isAlone && isGotten(found, message) ? { ...found, way: 'remove' } : found
  },
  inColumns: (found, clause, chat) => changeAtHand(clause, chat) ?? columnsOfList(found),
  isLeft: ({ way, what = '' }, part) => way === 'add' && /\p{L}{3}/u.test(part) && wordsShared(part, what) === 0,
  // "Kaas, brood en appels" nobody but the model can read.
  mayBeHalf: isUnlisted,
  isCommon: true,
  holdsThings: true,
  names: listsThere,
  // "Brauchen noch Hafermilch", and a small model only agrees.
  isNear: (chat, message) => tellsOfList(message, chat) || (lacks.test(message) && !isQuestion(message)),
  namesItself: findsThings,
  // "Got the canes, 23.75" leaves no doubt, and nobody wants to be asked.
  isStated: ({ way }, clause) => way === 'remove' && gottenIn(clause.replace(priceBehind, '')) !== null,
  quotes: ({ way = '' }) => (/^(?:remove|delete|rename)/.test(way) ? [] : ['what']),
  isHarmless: () => true,
  offer: ({ way, what = '' }) =>
    way === 'remove' && isAllOfIt(what) ? 'Clear the list' : (offers[way ?? ''] ?? 'Put it on the list'),
  ends: ({ way = '', what = '' }) =>
    /^(?:remove|delete)/.test(way) && isAllOfIt(what) ? { by: ['wipe', 'take all'], of: 'list' } : undefined,
  // "Delete it" puts nothing on a list that a mail wants there.
  verbs: ({ way = '' }) => [/^(?:remove|delete)/.test(way) ? 'take' : way === 'rename' ? 'rename' : 'put'],
  signs: ['list', 'task', 'list put', 'list take', 'list show', 'list rename'],
  sure: [
    ...[
      'put what onto name',
      // "We're out of bread, put it on the list", "Brot ist alle, setz es auf die Liste"
      'put what put it? onto name',
      'what put put it? onto name',
      'what put onto name',
      // "Put it on a list called trip" names another one.
      'put onto list/task! what',
      // "Füge zur Einkaufsliste Milch hinzu"
      'put list! what put',
      'what onto name put',
      'what put name',
      'take what off name',
      'name : what',
      'show name',
      'name show',
      'task : what',
      'what turn task',
      'rename what',
      'what rename name',
      '*',
    ],
  ],
  isPossible: isKeptHere,
  needsNoOrder: (_, clause, chat) => changeAtHand(clause, chat) !== null,
  isSure(found, clause, chat) {
    if (changeAtHand(clause, chat)) return true
    if (found.rename) return renamed(found, clause) !== null
    if (!isApart(found, clause)) return false
    // "Every Monday" is no part of a thing: it's to be done each time.
    if ((found.put || found.take) && says(clause, 'every')) return false
    const { name = '', list, what = '', task } = found
    // "Mets-les sur la liste de l'école" names a list behind that word, and no thing.
    if (found.put && list !== undefined && tellsWhose.test(what) && !tellsSome(what, found.put)) return false
    // "Add it to my list Camp", "añádelo a la lista Camping": what is added was said before, and the name of the list stands behind that word.
    const before = clause.slice(0, Math.max(0, clause.lastIndexOf(what)))
    if (found.put && list !== undefined && what && !/[:：]/.test(before) && addsIt(found.put, before)) return false
    if (!isPlainList(found, clause)) return false
    // "To the passport task: bring photos" is no name of a list.
    if (namesOutside(name) || /[:：]/.test(name) || (found[':'] && (says(name, 'put') || !isTitle(name)))) return false
    const { pieces } = said(name)
    const isNew = pieces.some(({ marks }, at) => marks.has('list') && pieces[at - 1]?.marks.has('some'))
    // "Also I need to renew the car tax, put that down as something to do": a model leaves out what is only told around it.
    if (
      says(task ?? name, 'task') &&
      (says(name, 'whatever') ||
        mayBeSeveral(what) ||
        tellsBeside(what) ||
        is(said(what).pieces[0], 'and', 'tells') ||
        // "My bit" and "the first three" were told before.
        (what !== '' && leansOnTalk(what, clause)))
    )
      return false
    const isList = list !== undefined || task !== undefined || (says(name, 'list', 'task') && !isNew)
    if (!isList || pieces.length > 8 || pointsBack(what) || saysOnly(what, 'too', 'praise') || isOfTalk(what))
      return false
    // It may be there by another name: "dad's list" is "Dad's jobs".
    if (unmetList(found, clause)) return false
    const order = listOrder(found, clause)
    return order !== null && !(found.take && what && order.note105?.action === 'read')
  },
  reads: ({ what, way }) => !what || way === 'show',
  unmet: unmetOnList,
  apart: eachTask,
  order(found, clause, chat) {
    const here = changeAtHand(clause, chat)
    if (here) return listOrder(here, clause)!
    return (
      (found.rename && renamed(found, clause)) ||
      listOrder(found.task ? { ...found, list: found.task, put: '' } : found, clause, chat)!
    )
  },
}

/** "Good one tonight, we're on again next week, and I've to learn the bridge by then": a model knows which part of it is to be done. */
const tellsBeside = (what: string): boolean => {
  // "We're on", "I've got to"
  const tells = (piece: Piece) => is(piece, 'tells') || (is(piece, 'own') && /['’]/.test(piece.text))
  const parts = partsIn(said(what).pieces)
  return parts.length > 1 && parts.some((part) => part.some(tells))
}

/** "Take the milk off the shopping list" as a model would write it. What is renamed has its names apart. */
function columnsOfList(found: Found): Found {
  const { name, list, task, way, what, take, rename, put, show, asks } = found
  if (way !== undefined || rename !== undefined) return found
  const isShown = !what || ((show ?? asks) !== undefined && !put)
  return {
    list: name || list || task || '',
    way: take !== undefined ? 'remove' : isShown ? 'show' : 'add',
    what: what ?? '',
  }
}

/** "Packing list for the trip", and not "Translate this list" or "Send Ann the list". */
function isTitle(name: string): boolean {
  const { pieces } = said(name)
  const before = pieces.slice(
    0,
    pieces.findIndex(({ marks }) => marks.has('list') || marks.has('task')),
  )
  const first = before.findIndex(({ marks }) => !marks.has('little'))
  return first < 0 || !before.slice(first).some(({ marks }) => marks.has('little'))
}

/** "Add it", "añádelo", "ajoute-le" */
function addsIt(put: string, before: string): boolean {
  const [thing, next] = said(before.slice(before.indexOf(put) + put.length)).pieces
  return endsInIt.test(put) || (is(thing, 'it', 'these') && is(next, 'onto'))
}

const tellsWhose = new RegExp(`^(?:(?:${sayingOf('whoseList', 'called')})(?!\\p{L})|d(?:ell)?['’])`, 'iu')

/** "Ajoute à la liste du lait et du beurre": each thing has its own "some", and the verb no "les" that stands for them. */
function tellsSome(what: string, verb: string = ''): boolean {
  const things = what.split(/\s*,\s*|\s+et\s+/)
  // "Du mariage" alone may say whose list it is, as "de l'école" and "des invités Paul" do.
  const isSome = (thing: string) => /^(?:du|des|de la|de l['’])/i.test(thing) && !/.\sd(?:u|es?)\s/i.test(thing)
  return things.length > 1 && !/-l(?:e|a|es)$/i.test(verb) && things.every(isSome)
}

const offers: Readonly<Record<string, string>> = { remove: 'Take it off the list', rename: 'Rename the list' }
const lacks = saying('lacks')
