/*
 * Checks how a message is matched to the apps on the shelf. With an app at hand, othersNamed gives
 * the other apps that are meant, and an empty list stands for the one at hand; namedIn does
 * without such an app, and otherNamed follows up on “the other one”. All three read the names from
 * shared state, so the shelf has to be filled before they are called.
 */
import { beforeEach, expect, test } from 'vitest'
import { emptyJob } from '#builder/job/job-record'
import { namedIn, otherNamed, othersNamed } from '#builder/plan/apps-named'
import { state } from '#core/state'
import { emptyShelfRecord } from '#rules/builds/build-shelf'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * The app at hand is on the shelf as well, under the same id as in its job, so that othersNamed
 * has to leave it out by itself. What is passed as files counts as words of that app.
 */
const named = (here: string, others: readonly string[], text: string, files: string = '') => {
  state.jobShelf20 = [here, ...others].map((name) => ({ ...emptyShelfRecord(), id: name, name }))
  const job = { ...emptyJob(), jobId20: here, projectName: here, files: { 'app.js': files } }
  return othersNamed(text, job).map(({ title }) => title)
}

// An empty list means the quiz at hand. “Put the weather at the top” names another app, but a
// sentence that begins with “put” may want the thing added here, so the quiz comes behind it in
// the list.
test.each([
  ['in the egg timer, soft must be 5 minutes', ['little egg timer']],
  ['egg timer: soft must take 5 minutes', ['little egg timer']],
  ['the egg timer should ring longer', ['little egg timer']],
  ['make my egg timer blue', ['little egg timer']],
  ['can you make the timer blue', ['little egg timer']],
  ['add a hard setting to the egg timer', ['little egg timer']],
  ['no i meant the egg timer', ['little egg timer']],
  ['in the to-do list, show the date', ['My to-do list']],
  ['im haushaltsbuch soll die summe oben stehen', ['Haushaltsbuch']],
  ['mach das haushaltsbuch grün', ['Haushaltsbuch']],
  ['the weather app should show the wind', ['Weather in my town']],
  ['en el conversor pon también libras', ['Conversor de recetas']],
  ['le convertisseur doit aussi compter en litres', ['convertisseur de recettes']],
  ['记账本里加一个月份', ['记账本']],
  // Either may be meant, so the user says which.
  ['put the weather at the top', ['Weather in my town', 'quiz about capitals']],
  // The one at hand.
  ['add a timer', []],
  ['add a little egg timer below each question', []],
  ['füge einen timer hinzu', []],
  ['make it blue', []],
  ['make the answers larger', []],
  ['the quiz should have 20 questions', []],
  ['in the quiz, show the timer for longer', []],
  ['make the questions about europe harder', []],
  ['add a list of all answers', []],
  ['the background should be green', []],
  ['show my town first', []],
  ['haz las preguntas más difíciles', []],
])('beside a quiz, “%s” is for %j', (text, wanted) => {
  const others =
    `little egg timer, My to-do list, Haushaltsbuch, Weather in my town, Conversor de recetas, convertisseur de recettes, 记账本,
    Background remover`.split(/,\s+/)
  // Through this code “questions” and “Europe” are words of the quiz, so they can't by themselves
  // point to another app.
  expect(named('quiz about capitals', others, text, 'const questions = ["Europe"]')).toEqual(wanted)
})

// German writes the name as one word: “uhr” alone is not the “eieruhr”, and “hauptstadtquiz” is
// still the quiz at hand.
test.each([
  ['die eieruhr soll bei weich 5 minuten nehmen', ['eieruhr']],
  ['in der eieruhr soll weich 5 minuten dauern', ['eieruhr']],
  ['das hauptstadtquiz soll schwerer werden', []],
  ['eine uhr soll mitlaufen', []],
  ['mach die fragen schwerer', []],
])('neben „quiz über hauptstädte“ gilt „%s“ %j', (text, wanted) => {
  expect(named('quiz über hauptstädte', ['eieruhr'], text)).toEqual(wanted)
})

test('what the app at hand has too is meant there, unless the other one is the place', () => {
  // The code of the helper has a “timer” too, so the bare word stays with it. Only “in the timer”
  // makes the other app a place, and as the word fits both, both are given.
  const ask = (text: string) => named('Cooking helper', ['Timer'], text, 'const timer = 5')
  expect(ask('make the timer larger')).toEqual([])
  expect(ask('in the timer, make the digits larger')).toEqual(['Timer', 'Cooking helper'])
  const alike = (text: string) => named('Capitals quiz', ['River quiz', 'Animal quiz'], text)
  expect(alike('make the quiz harder')).toEqual([])
  // “River” is nowhere in the Capitals quiz and settles it; “quiz” alone, as in the line before,
  // fits the one at hand.
  expect(alike('make the river quiz harder')).toEqual(['River quiz'])
})

const shelf =
  `Egg timer, Step counter, Water reminder, Vokabeltrainer Englisch, Recipe box, Packing for Rome, Packing for Oslo,
  Quiz Hauptstädte, Building blocks`.split(/,\s+/)
const keep = () => {
  state.jobShelf20 = shelf.map((name) => ({ ...emptyShelfRecord(), id: name, name }))
}

// The question mark stands for isDoubtful, which is set where a word such as “tea” belongs to no
// app but the rest of the name fits.
test.each([
  ['im vokabeldings fehlt ein knopf', ['Vokabeltrainer Englisch']],
  ['das quiz soll schwerer sein', ['Quiz Hauptstädte']],
  ['add a timer to the app for recipes', ['Recipe box']],
  ['the counter of steps is wrong', ['Step counter']],
  ['make the water counter blue', ['Water reminder']],
  ['the building game is too slow', ['Building blocks']],
  // The user says whether that is the one.
  ['make the tea timer louder', ['Egg timer?']],
  ['the counter of calories is wrong', []],
  ['make a page with a timer', []],
  ['an app for recipes, please', []],
])('in a new chat, “%s” is for %j', (text, wanted) => {
  keep()
  expect(namedIn(text).map(({ title, isDoubtful }) => title + (isDoubtful ? '?' : ''))).toEqual(wanted)
})

// What follows “other” decides: nothing, a filler, a general word or one from the name of the app
// at hand means an app, while “buttons” are a part of it. Oslo is chosen from the whole shelf
// because it shares “packing” with Rome.
test.each([
  ['now the other one too', true],
  ['die andere auch', true],
  ['make the other packing list blue', true],
  ['l’autre aussi', true],
  ['the other buttons too', false],
  ['mach die anderen knöpfe blau', false],
  ['on the other hand, make it red', false],
  ['use another colour', false],
])('right after “Packing for Rome”, “%s” is for the one for Oslo: %s', (text, isOther) => {
  keep()
  const job = { ...emptyJob(), jobId20: 'Packing for Rome', projectName: 'Packing for Rome' }
  // Null, for no other app spoken of, becomes undefined here through the optional chaining.
  expect(otherNamed(text, job)?.map(({ title }) => title)).toEqual(isOther ? ['Packing for Oslo'] : undefined)
})
