/*
 * Holds the rules for a course: how names are compared, how many courses fit, how long the texts
 * may be together and what counts as a web address. Refusals come back as a text to show, or as
 * false, and leave the shelf as it was. `writeCourse` checks nothing itself, so `refusedTexts` has
 * to come before it.
 */
import type { Course } from '#core/records'
import { timedId } from '#rules/ids'
import { emptyCourse } from '#rules/records/life-records'
import { cut } from '#rules/text'

/** The notes of the user's courses. Each function changes the shelf that it is given; whoever calls it saves. */

export interface Shelf {
  courses: Course[]
  /**
   * The course last added or written to; once that is deleted, the first one left, or an empty
   * string when there is none.
   */
  activeId: string
}

export const courseFields = ['platform', 'notes', 'groupDraft', 'myDraft'] as const
export type CourseTexts = Pick<Course, (typeof courseFields)[number]>

export const longestCourse = 15_000
export const longestName = 100
const mostCourses = 20

const isNamed =
  (name: string) =>
  (course: Course): boolean =>
    course.name.trim().toLowerCase() === name.trim().toLowerCase()

export function courseNamed({ courses }: Shelf, name: string): Course | undefined {
  return name.trim() ? courses.find(isNamed(name)) : undefined
}

/** The new course, or why there is none. */
export function addCourse(shelf: Shelf, given: string, now: number): Course | string {
  // Cut before the comparison below, so that the name compared is the one that will be stored.
  const name = cut(given.trim(), longestName)
  if (!name) return 'Type a course name first.'
  if (shelf.courses.length >= mostCourses) return 'You can save up to 20 courses on this device.'
  if (courseNamed(shelf, name)) return 'That course is already saved.'
  const course = { ...emptyCourse(), id: timedId('study-', 6, now, Math.random), name }
  shelf.courses.push(course)
  shelf.activeId = course.id
  return course
}

export function lengthOf(texts: CourseTexts): number {
  return courseFields.reduce((sum, field) => sum + texts[field].trim().length, 0)
}

/** Why these texts can't be kept; empty when they can. */
export function refusedTexts(texts: CourseTexts): string {
  if (lengthOf(texts) > longestCourse) {
    return 'These fields are over the 15,000 character limit. Shorten them and save again.'
  }
  const page = texts.platform.trim()
  return page && !webAddress(page) ? 'Enter a full web address starting with https:// or http://.' : ''
}

/** They have been looked at with `refusedTexts`. */
export function writeCourse(shelf: Shelf, course: Course, texts: CourseTexts): void {
  for (const field of courseFields) course[field] = texts[field].trim()
  course.platform = webAddress(course.platform)
  shelf.activeId = course.id
}

/** False when the notes have no room for it. */
export function addToCourse(shelf: Shelf, course: Course, text: string): boolean {
  const notes = [course.notes.trim(), text.trim()].filter(Boolean).join('\n')
  // The joining line break counts as well: with the other fields empty, notes of 14,995 characters
  // and five more make 15,001 and are refused.
  if (lengthOf({ ...course, notes }) > longestCourse) return false
  course.notes = notes
  shelf.activeId = course.id
  return true
}

export function deleteCourse(shelf: Shelf, id: string): void {
  shelf.courses = shelf.courses.filter((course) => course.id !== id)
  if (shelf.activeId === id) shelf.activeId = shelf.courses[0]?.id ?? ''
}

function webAddress(text: string): string {
  // `new URL` throws on what it can't parse, hence `canParse` first.
  const url = URL.canParse(text.trim()) ? new URL(text.trim()) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : ''
}
