import { lvTaskSave5 } from '#browser/task/task-record'
import type { Message } from '#core/records'
import { lvHost102 } from '#rules/pages/browser-address'
import { lvScrub14 } from '#rules/pages/engine-names'

const mostLines = 40

/** It stands there until there is something else to tell. */
const reading = 'Reading the page…'
const patience = 4000

/** A model at home may read a long page for half a minute, and whoever waits would take the task for stuck. */
export function whileRead<Read>(message: Message, read: Promise<Read>): Promise<Read> {
  const timer = setTimeout(() => lvLine5(message, reading), patience)
  return read.finally(() => clearTimeout(timer))
}

/** What stands behind these words is the page's, or the user's: nothing of it is replaced. */
const quoting = /^(?:Found: |✓ )/

/** Tells on the card what a task does. What a page gave is told with "Found: " before it. */
export function lvLine5(message: Message, text: string): void {
  const task = message.lvTask
  const line = quoting.test(text) ? text : lvScrub14(text)
  if (!task || !line) return
  const lines = (task.lines ?? []).filter((one) => one !== reading)
  if (line !== lines.at(-1)) task.lines = [...lines, line].slice(-mostLines)
  const found = /^Found: (.+)/s.exec(line)?.[1]?.trim()
  if (found) {
    const site = lvHost102(task.finalSnapUrl21 ?? '')
    const isKnown = task.finds?.some((one) => one.text === found && one.site === site)
    if (!task.found14?.includes(found)) task.found14 = [...(task.found14 ?? []), found]
    if (!isKnown) task.finds = [...(task.finds ?? []), { text: found, site }]
  }
  lvTaskSave5(message)
}
