import { lineOf, wordsIn } from '#browser/task/page-lines'
import type { BrowserTask, TaskGoal } from '#browser/task/task-record'
import { root } from '#rules/pages/deed-facts'

/** What pages send while a file is awaited may be that file, or an advertisement's. */

export interface Come {
  name: string
  isPressed?: true
}

const isDownload = ({ check }: TaskGoal) => check?.type === 'download'
const nameOf = ({ check }: TaskGoal) => check?.pattern || check?.name || ''

/** "price-list.pdf" is called "price list", and any file fits a goal that names none. */
export function isFileOf(goal: TaskGoal, { name }: Pick<Come, 'name'>): boolean {
  const letters = (text: string) => lineOf(text).form.replace(/[^\p{L}\p{N}]+/gu, '')
  return isDownload(goal) && letters(name).includes(letters(nameOf(goal)))
}

/**
 * The goals were made of the user's words alone, before any page was read. Sites give their files names of their own, so what comes
 * of a press is the one that was ordered, until one of those that have come is called so. Null for what a page sends by itself or
 * much later, unless it is called like it, and for a program that is: then only who reads both can tell.
 */
export function isOrderedFile({ goals = [] }: BrowserTask, file: Come, come: readonly Come[]): boolean | null {
  const isOpen = (goal: TaskGoal) => isFileOf(goal, file) || !come.some((other) => isFileOf(goal, other))
  const awaited = goals.filter((goal) => isDownload(goal) && goal.state !== 'done' && isOpen(goal))
  const isLike = awaited.some((goal) => isCalledLike(goal, file))
  // "invoice.exe" is no invoice, and "heron-setup.exe" may well be the Heron editor.
  if (program.test(file.name)) return isLike ? null : false
  return isLike || (awaited.length > 0 && (file.isPressed ?? null))
}

const program = /\.(?:exe|msix?|dmg|pkg|apk|appimage|bat|cmd|com|scr|jar|deb|rpm|crx|xpi|ps1|sh|vbs)$/i

/** "prices-2026.pdf" for "price list". What it ends in, or a year, says nothing. */
function isCalledLike(goal: TaskGoal, { name }: Come): boolean {
  const [wanted, own] = [nameOf(goal), name].map(wordsOf) as [string[], string[]]
  return wanted.some((word) => own.some((other) => other.startsWith(word.slice(0, 5))))
}
/** Two signs of a Thai word may hold no letter, and any name would begin with that. */
const wordsOf = (name: string) =>
  Array.from(wordsIn(lineOf(name.replace(/\.\w{1,8}$/, '')).form), root).filter((word) => /\p{L}/u.test(word))
