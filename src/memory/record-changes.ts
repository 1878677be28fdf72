/*
 * Turns "do this to that record" into an order, by handing name, way and text to the lookups of
 * `record-kinds`. Before a change is judged or ordered, `inColumns` may fill it from the clause
 * and `wayOf` evens out its way, so both steps see the same record.
 */
import type { Chat } from '#core/records'
import { addedToLast, kinds, orderOf, recordsCalled, unmetRecord } from '#memory/record-kinds'
import { listed } from '#rules/phrases'
import type { Found, Wish } from '#wishes/wish'

const mostNamed = 12
/**
 * `told` goes before `records`, which keeps the titles of secret notes out of `names` and
 * `isThere`.
 */
const titles = () =>
  kinds.flatMap((kind) => (kind.name === 'meeting' ? [] : (kind.told ?? kind.records)().map(({ title }) => title)))

/**
 * A way that is already there wins. Only without one may the clause, read as an addition to the
 * note at hand, replace all of `found`.
 */
const inColumns = (found: Found, clause: string, chat?: Chat): Found =>
  (found.way ? null : addedToLast(clause, chat)) ?? found

/** What becomes of the one goal, task, note or idea of that name. */
export const recordChange: Wish = {
  name: 'edit',
  told: {
    what: 'name of a goal, task, note or idea that is there',
    way: 'rename, add, describe, postpone, step, log, brief, block, reopen, move, copy, build, publish, unpublish, like or dislike',
    text: 'its new name, day, step or place, or what is added',
  },
  pointsTo: 'what',
  quotes: () => ['text'],
  isHarmless: ({ way = '' }) => /^(?:postpone|reopen|block|brief|like|dislike)/.test(way),
  ends: ({ way = '' }) => (keeps.includes(wayOf(way)) ? undefined : { by: endings[way] ?? [], of: 'what' }),
  isThere: () => titles().length > 0,
  names: () => titles().slice(0, mostNamed),
  signs: [
    ...['rename goal', 'rename notes', 'rename idea', 'move goal', 'move task', 'move notes', 'publish idea'],
    ...['put notes', 'write notes', 'compose goal'],
  ],
  // Several hits are possible too: `orderOf` then asks which one is meant. "tax" with "publish"
  // fails, as tasks have no such way.
  isPossible: (found, message, chat) => {
    const { what = '', way = '' } = inColumns(found, message, chat)
    return recordsCalled(what, wayOf(way)).length > 0
  },
  unmet: (found) => unmetRecord(found.what ?? '', wayOf(found.way ?? ''), (what) => ({ ...found, what })),
  offer: ({ way = '' }) =>
    ({ publish: 'Publish it', unpublish: 'Take it down', build: 'Build it' })[way] ?? 'Change it',
  sure: ['*'],
  isSure: (_, clause, chat) => addedToLast(clause, chat) !== null,
  // "Add that it won't close" refuses nothing.
  needsNoOrder: (_, clause, chat) => addedToLast(clause, chat) !== null,
  inColumns,
  order(found, clause, chat) {
    // An empty text goes on as undefined, like one that was never given.
    const { what = '', way = '', text } = inColumns(found, clause, chat)
    return orderOf(what, wayOf(way), text || undefined)
  },
}

/** These leave it where it is, for nobody else to read. */
const keeps = listed('rename, add, describe, postpone, step, log, brief, block, reopen, copy, build, like, dislike')
/**
 * Has the ways that `keeps` leaves out. One that is in neither gets an empty `by` in `ends`.
 */
const endings: Readonly<Record<string, readonly string[]>> = {
  publish: ['publish', 'bring toWeb', 'put toWeb'],
  unpublish: ['unpublish', 'take offWeb', 'bring offWeb'],
  move: ['move', 'bring', 'put'],
}

const wayOf = (way: string) => (way.startsWith('add') ? 'add' : way)
