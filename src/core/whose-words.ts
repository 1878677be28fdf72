import { copyOf, isSame } from '#core/copy-and-compare'
import { runningGenerations } from '#core/running'
import { fieldNames, fields, type State } from '#core/state'
import { storedValue } from '#core/stored-text'

/**
 * Whoever changes a record only calls `save()`. That somebody hears who may have written it is seen to here, for every field
 * that there is: no screen, no order and no room that is still to be built can forget it.
 */
type Writers = ReadonlySet<string>
type Hears = (name: keyof State, was: unknown, value: unknown, writers: Writers) => void

let hears: Hears = () => undefined

/** `writers` are the chats that were at work. Where there is none, the user has changed it by hand. */
export function whenWritten(listener: Hears): void {
  hears = listener
}

/** What each field said when it was heard last. */
const heard = new Map<keyof State, unknown>()
/** The turn that has written something may be over by the time at which it's found. */
const writers = new Set<string>()

export function noteWriters(): void {
  for (const { chatId } of runningGenerations()) writers.add(chatId)
}

/** A copy of what a field says now. */
export function hear(name: keyof State, value: unknown, by: Writers = writers): void {
  const was = heard.has(name) ? heard.get(name) : fields[name].first()
  heard.set(name, value)
  if (!isSame(was, value)) hears(name, was, value, by)
}

/** All that was written up to now has been heard. */
export function forgetWriters(): void {
  writers.clear()
}

/** Right after the user has changed these fields by hand, while a chat may be at work. */
export function hearByHand(names: readonly (keyof State)[]): void {
  for (const name of names) hear(name, copyOf(storedValue(name)), new Set())
}

/** Another tab has heard it. */
export function takeAsHeard(name: keyof State, value: unknown): void {
  heard.set(name, value)
}

const told = fieldNames.filter((name) => name !== 'chats')

/** What is there when the page begins was heard when it was written. */
export function allIsHeard(): void {
  for (const name of told) heard.set(name, copyOf(storedValue(name)))
}

/** A copy of another device brings with it whose words it holds. */
export function withItsMarks<T>(bringIn: () => T): T {
  noteWriters()
  for (const name of told) hear(name, copyOf(storedValue(name)))
  const outcome = bringIn()
  allIsHeard()
  return outcome
}
