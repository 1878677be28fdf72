import type { ListOf, TrackedItem } from '#core/records'
import { daysAfter, todayKey104, validDay } from '#memory/log/days'
import { addLine } from '#memory/log/log-lines'
import { memorySays } from '#memory/says'
import { timedId } from '#rules/ids'
import { isSameThing, titleForm, titlesMatch104 } from '#rules/language/titles'
import { emptyTracked, trackedTypes } from '#rules/records/life-records'
import { cut } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

/** What the user has to see to. Each function changes the store or the item that it is given; whoever calls it saves. */

/** Also those that are done, which people look up later. */
export const mostItems = 1000
const longestTitle = 120

type Store = ListOf<TrackedItem>

export interface NewItem {
  title: string
  type?: string | undefined
  due?: string | undefined
  priority?: string | undefined
  source?: TrackedItem['source']
  nextAction?: string
  routine?: boolean
}

/** Whoever creates one looks for a similar one first, and asks. Null without a title, or when there is no room. */
export function createTracked104(store: Store, given: NewItem, now: number): TrackedItem | null {
  const title = cut(given.title.trim(), longestTitle)
  if (!title || store.list.length >= mostItems) return null
  const item: TrackedItem = {
    ...emptyTracked(),
    id: timedId('t104-', 6, now, Math.random),
    type: trackedTypes.find((type) => type === given.type) ?? 'task',
    title,
    createdAt: now,
    updatedAt: now,
    due: validDay(given.due ?? ''),
    priority: asPriority(given.priority),
    source: given.source ?? null,
    nextAction: cut((given.nextAction ?? title).trim(), longestTitle),
    routine: given.routine === true,
  }
  store.list.push(item)
  return item
}

const asPriority = (text = ''): TrackedItem['priority'] => (text === 'high' || text === 'low' ? text : 'normal')

export const isOpen = ({ status }: TrackedItem): boolean => status !== 'done'

export function findSimilarTracked104(store: Store, title: string): TrackedItem[] {
  return store.list.filter((item) => isOpen(item) && titlesMatch104(withoutTeller(item.title), withoutTeller(title)))
}
/** Two things out of one mail are no more alike for that. */
const withoutTeller = (title: string): string => title.replace(/\s*\([^()]*@[^()]*\)$/, '')

/** It stays open: only its result closes it. */
export function logProgress104(item: TrackedItem, text: string, now: number): boolean {
  const isAdded = addLine(item.entries, text, now) !== null
  if (isAdded) item.updatedAt = now
  return isAdded
}

export function completeTracked104(item: TrackedItem, evidence: string, now: number): void {
  close(item, 'done', 'Done', evidence, now)
}

export function setBlocked104(item: TrackedItem, blocker: string, now: number): void {
  close(item, 'blocked', 'Blocked', blocker, now)
}

function close(item: TrackedItem, status: TrackedItem['status'], word: string, text: string, now: number): void {
  addLine(item.entries, text.trim() ? `${word} — ${text.trim()}` : `${word}.`, now)
  Object.assign(item, { status, updatedAt: now })
}

export function reopenTracked104(item: TrackedItem, now: number): void {
  Object.assign(item, { status: 'open', updatedAt: now })
}

/** A date that is none takes the date away; so does an empty next step. */
export function planTracked(
  item: TrackedItem,
  plan: { due?: string; nextAction?: string; priority?: string },
  now: number,
): void {
  if (plan.priority !== undefined) item.priority = asPriority(plan.priority)
  if (plan.due !== undefined) item.due = validDay(plan.due)
  if (plan.nextAction !== undefined) item.nextAction = cut(plan.nextAction.trim(), longestTitle)
  item.updatedAt = now
}

/** Its next step may only have repeated the name. */
export function renameTracked(item: TrackedItem, title: string, now: number): void {
  const isNamed = item.nextAction === item.title
  item.title = cut(title.trim(), longestTitle)
  if (isNamed) item.nextAction = item.title
  item.updatedAt = now
}

/** What sees to it: a build, or a reminder. */
export function associateJob104(item: TrackedItem, jobId: string, now: number): void {
  Object.assign(item, { jobId: jobId || null, updatedAt: now })
}

export function deleteTracked104(store: Store, id: string): void {
  store.list = store.list.filter((item) => item.id !== id)
}

export interface Review {
  overdue: TrackedItem[]
  dueSoon: TrackedItem[]
  blocked: TrackedItem[]
  noNextStep: TrackedItem[]
}

const soon = 3

/** What needs attention, by the days of the calendar. One item may stand in several lists. */
export function reviewTracked104(store: Store, now: number): Review {
  const items = store.list.filter(isOpen)
  const today = todayKey104(now)
  const last = daysAfter(today, soon)
  const dated = items
    .filter(({ due }) => validDay(due))
    .sort((one, other) => (one.due < other.due ? -1 : Number(one.due > other.due)))
  return {
    overdue: dated.filter(({ due }) => due < today),
    dueSoon: dated.filter(({ due }) => due >= today && due <= last),
    blocked: items.filter(({ status }) => status === 'blocked'),
    noNextStep: items.filter(({ nextAction }) => !nextAction.trim()),
  }
}

/** What is to be done from one moment up to another. */
export function dueWithin(store: Store, { from, to }: { from: number; to: number }): TrackedItem[] {
  const [first, last] = [todayKey104(from), todayKey104(to - 1)]
  return store.list.filter((item) => isOpen(item) && validDay(item.due) && item.due >= first && item.due <= last)
}

const quietFor = 14
const blockedFor = 7

/** What the user may want to do about things that rest, as many as are asked for. Nothing is done by itself. */
export function suggestions104(store: Store, now: number, most = Number.POSITIVE_INFINITY, said = ''): string[] {
  const says = memorySays(said)
  const items = store.list.filter(isOpen)
  const single = items.flatMap((item) => {
    const days = Math.floor((now - lastEntryAt104(item)) / DAY_MS)
    return [
      days >= quietFor && says('rests', { title: item.title, days }),
      item.status === 'blocked' && days >= blockedFor && says('stuck', { title: item.title, days }),
    ]
  })
  const lines = single.filter((line) => typeof line === 'string')
  const forms = items.map(({ title }) => titleForm(title))
  for (const [place, form] of forms.entries()) {
    for (let other = place + 1; other < forms.length; other += 1) {
      if (lines.length >= most) return lines.slice(0, most)
      if (!isSameThing(form, forms[other]!)) continue
      lines.push(says('alike', { title: items[place]!.title, other: items[other]!.title }))
    }
  }
  return lines.slice(0, most)
}

export function lastEntryAt104({ entries, createdAt }: TrackedItem): number {
  return entries.at(-1)?.at || createdAt
}
