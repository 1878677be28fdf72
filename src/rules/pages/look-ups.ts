import { sumIn } from '#rules/money'
import { endOf } from '#rules/pages/browser-address'
import {
  agrees,
  bare,
  type Facts,
  has,
  isChoice,
  isLike,
  isPriced,
  isShown,
  isThing,
  isToOne,
  mayDo,
  means,
  plural,
} from '#rules/pages/deed-facts'
import { holds, isMutation } from '#rules/pages/read-request'
import { isToken, isWord, named, plain, says, wants, wordsIn } from '#rules/pages/site-words'
import { isSearchField } from '#rules/pages/unclear-requests'

/**
 * What is sent, and only asks for something. "Take it" may go to "get_slot", and "Get a driver" to "driver/find", so the button has to
 * say so as well: by a word for showing or looking up, by nothing but the name of what is asked for, or by the very size or number that
 * goes along. Any other may still be harmless, but whoever can read the page has to tell.
 */
export function asks(f: Facts): boolean {
  const { it, last, label, binding, promise } = f
  // Nobody sends a question to delete.
  const mayAsk = /^(?:GET|POST|SEND)$/.test(it.method)
  if (mayAsk && it.isQuery && (isQuestion(f) || (promise !== 'deed' && isStored(f)))) return true
  const isOrder =
    binding === 'delete' ||
    wants.toSave.test(label) ||
    wants.toDecide.test(label) ||
    wants.toGetOne.test(label) ||
    (f.holdsPerson && promise !== 'look') ||
    agrees(f)
  if (it.method !== 'POST' || isOrder || last.includes('and')) return false
  if (promise === 'look') return isLookUp(f)
  // Whatever the button is called, a search that one has typed is sent by it.
  if (f.holdsTyped)
    return (
      (promise !== 'deed' || !label.includes(' ')) &&
      binding !== 'buy' &&
      !sumIn(f.press.label) &&
      has(last, says.searches) &&
      !mayDo(last) &&
      !isToPeople(f)
    )
  return (
    promise === '' && !f.isCostly && [...questions, isNamedAlone, isChosen, isOfScope].some((isAsked) => isAsked(f))
  )
}

/** GraphQL that can change nothing, by its text or by the name of one that the site has stored. */
const isQuestion = ({ it }: Facts) =>
  it.values.some(([name, value]) => name === 'query' && value.includes('{') && !isMutation(value))
const isStored = (f: Facts) => has(f.fields, /^(?:docid|queryid|persistedquery|sha256hash)$/)

/** The button says so, and the address too. */
function isLookUp(f: Facts): boolean {
  const { it, last, label } = f
  if (questions.some((isAsked) => isAsked(f))) return true
  // Questions are called by what they ask for, and orders by what they do.
  if (f.isCall && says.reads.test(last[0]!))
    return !has(last.slice(1), says.atOnce) && (!has(last, says.more) || wants.more.test(label))
  if (mayDo(last)) return false
  if (has(last, says.searches)) return !isToPeople(f)
  if (has(last, says.asks)) return it.values.length > 0 && !f.isCostly
  if (has(last, says.checks) && f.holdsTyped) return true
  const isSearch = f.isBare || (wants.searches.test(label) && !f.holdsPerson)
  // "Show the flats" at "flats"
  const isNamed = last.some((word) => plural.test(word) && isLike(word, label))
  // "More storage" is no part of a list.
  const isListed = has(last, says.more)
    ? wants.more.test(label)
    : isList(f) && (f.holdsTyped || f.fields.every(isWhichPart))
  // "Search" does nothing else with a word that was typed, and "Find a taxi" sends for one.
  const isSearched = f.holdsTyped && wants.searches.test(label) && !label.includes(' ')
  return (
    isSearch && !isToken(endOf(it.url)) && (it.isShort || isNamed || isListed || isSearched || has(last, says.things))
  )
}

/** Who looks for a flat may also tell so, under "recherche". To a machine that reckons nobody writes a sentence. */
const isToPeople = ({ it, last, press }: Facts) =>
  (last.every((word) => /^(?:calc|simul|berechn|estim)|rechner$/.test(word)) &&
    press.filled.some(([, text]) => /\p{L}{2}\P{L}+\p{L}{2}/u.test(text) && holds(it, text))) ||
  (last.some((word) => /^(?:search|such|busc|busqueda|(?:re|ri)?cherch|ricerca|cerca|zoek|szukaj)/.test(word)) &&
    it.values.some(([name, value]) => named.texts.test(bare(name)) && press.filled.some(([, text]) => text === value)))

/** "Queue/view" may be a place in it: the button has to name the list, or the address nothing that nobody knows. */
const isList = ({ last, words, label }: Facts) =>
  last.some((word) => says.lists.test(word) && (!saysLittle.test(word) || isLike(word, label))) ||
  (has(last, says.lists) && words.every((word) => isShown(word) || isLike(word, label)))
const saysLittle = /^(?:view|page|more|next|list[ae]?|options?|info|details?|summary|feed)$/

const isWhichPart = (name: string) =>
  name.endsWith('id') ||
  means(name, says.pages, named.place, named.placeToo, named.scopes, named.views, named.places, named.search)

/** Two signs each, for what goes to an address that says nothing. */
const questions: ((f: Facts) => boolean)[] = [
  // A question stands on the button, and it is done to nothing. “Where is it?” may also have it held there.
  (f) =>
    wants.toKnow.test(f.label) &&
    !isToOne(f) &&
    !mayDo(f.words) &&
    f.last.some((word) => isShown(word) || isLike(word, f.label)),
  // It is called like the button, and by nothing but things: orders are called by what they do.
  (f) => f.it.isShort && f.last.every(isNoun) && f.last.some((word) => isLike(word, f.label)),
  ({ last, parts }) => /^(?:get|fetch|load|query)$/.test(last.join()) && has(parts.at(-2) ?? [], says.texts),
  // "I'm here" tells of an arrival.
  (f) =>
    (has(f.last, says.outside) ||
      f.last.some((word) => says.comings.test(word) && (f.promise === 'look' || isLike(word, f.label)))) &&
    f.fields.every(
      (name) => /^(?:lat|lo?ng?|type|date|time|datum|zeit|fecha|heure)$/.test(name) || named.places.test(name),
    ),
  (f) => has(f.last, says.frames) && f.it.values.length === 0 && wants.looks.test(f.label),
  (f) => has(f.last, says.asks) && f.fields.includes('indexname'),
  (f) => /^load,more(?:,|$)/.test(f.last.join()) && f.fields.some((name) => named.placeToo.test(name)),
]
const isNoun = (word: string) =>
  isThing([word]) || says.lists.test(word) || /^(?:my|our|all|upcoming|latest|recent|by|of|for|in)$/.test(word)

/** "Members" at "getMembers". "Get tickets" is called by what it does. */
function isNamedAlone({ isCall, last, label }: Facts): boolean {
  const own = wordsIn(label)
  const [verb = '', ...things] = last
  return (
    isCall &&
    says.reads.test(verb) &&
    own.length > 0 &&
    own.every((word) => things.some((thing) => plural.test(thing) && isLike(thing, word)))
  )
}

/** "ListTrainings" of a team. "ListItems" may put them up for sale. */
function isOfScope(f: Facts): boolean {
  const [verb = '', ...things] = f.last
  const isOfOther = (name: string) => /.id$/.test(name) && !things.some((thing) => isLike(thing, name))
  return (
    f.isCall &&
    /^(?:list|fetch|search|query|show|view)$/.test(verb) &&
    has(things, plural) &&
    f.fields.every((name) => isOfOther(name) || named.place.test(name) || /^(?:variables|operation)$/.test(name))
  )
}

/** "Size M" sends "size=m" to a filter, and "Week 53" calls "showWeek". */
function isChosen({ it, last, isCall, label, isBare }: Facts): boolean {
  if (isCall && /^(?:show|view)$/.test(last[0]!)) return isChoice(label)
  const isSaid = (value: string) =>
    value === '' || label.split(' ').includes(plain(value)) || wordsIn(value).join() === last.join()
  return isBare && last.some((word) => /^(?:filter|varian)/.test(word)) && it.values.every(([, value]) => isSaid(value))
}

export function showsMore(f: Facts): boolean {
  const { it, press, words, label, promise, fields } = f
  if (!/^(?:POST|SEND)$/.test(it.method) || press.isLate || promise === 'deed' || mayDo(words) || agrees(f))
    return false
  const isPlace = has(fields, named.place)
  const isSearch = isPlace || has(fields, named.search, named.placeToo)
  if (f.holdsTyped) return !f.holdsPerson && isSearch && (wants.searches.test(label) || wants.looks.test(label))
  if (!f.isBare) return false
  const isPaged =
    (isPlace && fields.every((name) => means(name, named.place, named.placeToo))) ||
    // A list of old web forms says so itself.
    it.values.some(([, value]) => /^Page\$/.test(value))
  // The next of a list, or of the steps of an order?
  const isStep = wants.toGoOn.test(label) && isPriced(press)
  // "Show more" can mean nothing else, and "Refresh" something for each thing.
  const isListed =
    it.method === 'SEND' ||
    (label.includes(' ') && !/^(?:sort|filter|refresh|reload|expand)/.test(label)) ||
    isThing(f.last) ||
    it.isShort ||
    has(f.last, says.lists, says.things, says.more, says.steps, says.reads, says.searches, says.asks, says.texts) ||
    has(fields, named.place, named.placeToo, named.search, named.views)
  const isMeant =
    (promise === 'look' &&
      isListed &&
      wants.more.test(label) &&
      !isToOne(f) &&
      !isStep &&
      !(wants.toGoOn.test(label) && it.values.some(([, value]) => isWord.test(value)))) ||
    (isSearch && (wants.looks.test(label) || wants.searches.test(label)))
  const isTurned =
    wants.otherTime.test(label) && isThing(f.last) && fields.every((name) => means(name, named.scopes, named.placeToo))
  return isPaged || isMeant || isTurned
}

/** A form with one field whose word stands in the next address. */
export function searches(f: Facts): boolean {
  const { it, label, words } = f
  const isMeant = wants.searches.test(label) || wants.looks.test(label) || label === 'enter'
  return it.method === 'GET' && it.way === 'page' && isMeant && isSearchField(f) && !mayDo(words)
}
