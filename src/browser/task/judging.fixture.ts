/*
 * Builds snapshots, goals, tasks and runs from short strings and fills the rest with neutral
 * defaults, so that a test can hand them straight to the code that judges a page. Whatever a
 * caller passes in `more` is spread last and wins over the defaults.
 */
import {
  type BrowserTask,
  newRun,
  type Performed,
  type Run,
  type Snapshot,
  type TaskGoal,
} from '#browser/task/task-record'
import type { PageElement } from '#rules/wire/live-view-routes'

/** Small pages, tasks and runs for tests: only what a test is about has to be said. */

export function pageOf(text: string, more: Partial<Snapshot> = {}): Snapshot {
  // Taken out first, so that totalElements agrees with the list unless `more` sets another count.
  const elements = more.elements ?? []
  return {
    ...{ url: 'https://shop.example/', title: '', text, textTruncated: false, textChars: text.length, headings: [] },
    ...{ walls: { password: false, login: false, captcha: false, payment: false }, viewport: { w: 1280, h: 800 } },
    ...{ elements, totalElements: elements.length, elementsTruncated: false, degraded: false },
    ...more,
  }
}

/** "button Send", "input:search", "a Privacy": in their order, from 0 on. */
export function controls(...names: string[]): PageElement[] {
  return names.map((name, i) => {
    // "input:search" gives tag input, type search and an empty text; "button Send" gives no type
    // at all. A name that doesn't fit leaves tag and text empty.
    const [, tag = '', type, text = ''] = /^(\w+)(?::(\w+))?(?: (.*))?$/.exec(name) ?? []
    return { ...{ i, tag, text, x: 10, y: 10 * i, w: 50, h: 20, interactable: true }, ...(type && { type }) }
  })
}

type Check = TaskGoal['check']

export function goalOf(desc: string, check: Check = { type: 'none' }, state: TaskGoal['state'] = 'pending'): TaskGoal {
  return { desc, check, state }
}

export const saying = (pattern: string, more: Partial<NonNullable<Check>> = {}): Check => ({
  type: 'text',
  pattern,
  ...more,
})

/**
 * Without jobId107 and sessionId in `more`, isAtWork and isLive both say no to such a task.
 */
export function taskOf(instruction: string, goals: TaskGoal[] = [], more: Partial<BrowserTask> = {}): BrowserTask {
  return { instruction, goals, host: 'shop.example', ...more }
}

/** "type red shoes", "click Send", in their order. */
export function runOf(...deeds: string[]): Run {
  const performed = deeds.map((deed): Performed => {
    // "type red shoes" becomes kind "type" and text "red shoes". The kind is cast, not checked.
    const [kind = '', ...text] = deed.split(' ')
    return { kind: kind as Performed['kind'], text: text.join(' '), tag: kind === 'click' ? 'button' : 'input' }
  })
  return { ...newRun(), performed }
}
