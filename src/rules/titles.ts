import { listed } from '#rules/phrases'
import { wordsOf103 } from '#rules/words'

/** Whether two titles stand for one thing, in the user's own words. */

const stopWords = new Set(
  listed('a, an, the, and, or, to, of, for, in, on, my, me, i, it, is, with, by, at, from, as, do, get, go'),
)
/** They say what one does with a thing, not which thing it is. */
const generic = new Set(
  listed(`learn, study, practice, start, begin, finish, complete, improve, build, create, make, take, plan, work, time, week,
  month, year, daily, weekly, monthly, write, read, watch, save, pay, call, meet, visit, check, buy, sell, move, open, close,
  home, personal, money, health, exercise, morning, evening, every`),
)

export function contentWords104(text: string): Set<string> {
  return new Set(wordsOf103(text).filter((word) => word.length >= 3 && !stopWords.has(word)))
}

/** How many words both have, and how many of those tell which thing is meant. */
export function distinctiveOverlap104(one: string, other: string): { total: number; distinctive: number } {
  const others = contentWords104(other)
  const both = [...contentWords104(one)].filter((word) => others.has(word))
  return { total: both.length, distinctive: both.filter((word) => word.length >= 5 && !generic.has(word)).length }
}

export function titlesMatch104(one: string, other: string): boolean {
  const [first, second] = [one, other].map((title) => title.trim().toLowerCase()) as [string, string]
  if (!first || !second) return false
  if (first === second) return true
  const { total, distinctive } = distinctiveOverlap104(first, second)
  if (total < 2 || distinctive < 1) return false
  const shorter = Math.min(contentWords104(first).size, contentWords104(second).size)
  return shorter >= 4 || distinctive >= 2 || total === shorter
}
