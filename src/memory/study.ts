import type { Course } from '#core/records'
import { timedId } from '#rules/ids'
import { holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/language/words'
import { anyOf } from '#rules/phrases'
import { emptyCourse } from '#rules/records/life-records'
import { cut } from '#rules/text'

/** The notes of the user's courses. Each function changes the shelf that it is given; whoever calls it saves. */

export interface Shelf {
  courses: Course[]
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
  const url = URL.canParse(text.trim()) ? new URL(text.trim()) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : ''
}

const ofStudies = new RegExp(
  `${
    anyOf(
      `my notes, notes, my course, course, courses, lecture, lectures, class, exam, coursework, homework, my draft, group draft, assignment,
      notizen, mitschrift, mitschriften, kurs, kurses, vorlesung, klausur, prüfung, hausaufgabe, entwurf, seminar, apuntes, curso, clase,
      examen, borrador, quiz me, test me, revise, revision, frag mich ab, abfragen, repasar, cours, notes de cours, brouillon, corso, appunti, esame, aula, prova`,
    ).source
  }|笔记|課|课|考试|試験|授業`,
  'i',
)
/** Such a draft is kept with a course, and nowhere else. */
const ofDrafts = anyOf(
  `group draft, group's draft, both drafts, two drafts, gruppenentwurf, entwurf der gruppe, beide entwürfe, beiden entwürfe, borrador del grupo,
  ambos borradores, brouillon du groupe, deux brouillons, bozza del gruppo, rascunho do grupo`.replace(/\s+/g, ' '),
  'i',
)
const fewLetters = 4

/**
 * The course that a question is about, by its name or by what its notes speak of. Nobody says "Biology 101" of anything
 * else; any other question has to speak of studies: the notes would only make it slower.
 */
export function courseAskedFor({ courses, activeId }: Shelf, question: string): Course | undefined {
  const asked = searchForm(question)
  const named = courses.find(({ name }) => name.trim() && holdsWords(asked, searchWords(name)))
  if (named && /\S\s+\S/.test(named.name.trim())) return named
  const isOfDrafts = ofDrafts.test(question)
  if (courses.length === 0 || !(isOfDrafts || ofStudies.test(question))) return undefined
  if (named) return named
  // "My biology exam" is that of the only course with this word in its name.
  const isPartly = ({ name }: Course) =>
    wordsOf103(name).some(
      (word) => word.length >= fewLetters && !ofStudies.test(word) && holdsWords(asked, searchWords(word)),
    )
  const [partly, ...more] = courses.filter(isPartly)
  if (partly && more.length === 0) return partly
  const words = [...new Set(wordsOf103(question))].filter((word) => word.length >= fewLetters && !ofStudies.test(word))
  const meant = isOfDrafts ? courses.filter(({ groupDraft }) => groupDraft.trim()) : courses
  if (isOfDrafts && meant.length === 1) return meant[0]
  const hits = meant.map((course) => {
    const form = searchForm(courseFields.map((field) => course[field]).join(' '))
    return { course, count: words.filter((word) => holdsWords(form, searchWords(word))).length }
  })
  const [best] = hits.sort((one, other) => other.count - one.count)
  // Words such as "what" and "about" stand in all of them.
  if (best && best.count > (hits[1]?.count ?? 0)) return best.course
  return isOfDrafts ? meant.find(({ id }) => id === activeId) : undefined
}

const goesOn =
  /^\W*(?:and|und|y|et|e|ed|what about|how about|was ist mit|why|warum|por qué|pourquoi|perché|(?:the )?(?:next )?(?:question|exercise|task|aufgabe|frage|pregunta|ejercicio|exercice|domanda|esercizio|pergunta|exercício) \d|explain (?:it|that)|erklär(?:e)? (?:es|das)|那|第\d+题)(?!\p{L})/iu
const longestFollowUp = 80
const mostFollowUps = 5

/** "And question 4?" is about the course of the question before it. The newest question comes first. */
export function courseInTalk(shelf: Shelf, questions: readonly string[]): Course | undefined {
  for (const question of questions.slice(0, mostFollowUps)) {
    const course = courseAskedFor(shelf, question)
    if (course || question.length > longestFollowUp || !goesOn.test(question)) return course
  }
  return undefined
}
