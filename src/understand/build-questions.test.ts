/*
 * Holds a table of messages against one chat whose build is finished and checks which of them want
 * words alone. The last test keeps the message and changes only the job, so the state of the build
 * alone turns the answer to false.
 */
import { expect, test } from 'vitest'
import { asksAboutBuild } from '#understand/build-questions'
import { savedChat } from '../../tests/support/saved-state'

const chat = savedChat('c', ['Build a shop', 'Done'], { buildJob: { status: 'done', files: { 'index.html': '' } } })

// "looks great, thank you" splits into four words, all in the list of thanks, and so passes. "Is
// it possible to have two lists?" opens like a question but is caught as a wish.
test.each([
  ['How does it keep the tasks?', true],
  ['does it work offline?', true],
  ['What does app.js do?', true],
  ['Wie speichert die App die Aufgaben?', true],
  ['¿Cómo funciona?', true],
  ['为什么标题是蓝色的？', true],
  ['looks great, thank you', true],
  ['Danke!', true],
  ['Can you add a dark mode?', false],
  ['How about a dark mode?', false],
  ["Why don't you use blue?", false],
  ['Kannst du den Titel blau machen?', false],
  ['make the header blue', false],
  ['Mach die Überschrift größer', false],
  ['It should have a search field', false],
  ['What is the weather in Graz?', false],
  ['What are the latest news about Mars?', false],
  ['yes', false],
  ['Is it possible to have two lists?', false],
])('"%s" wants nothing but words: %s', (text, isQuestion) => {
  expect(asksAboutBuild(text, chat)).toBe(isQuestion)
})

test('while it is being built, and before, a question may belong to the build', () => {
  const text = 'How does it work?'
  // There is a file here, so it is the status that decides, not an empty list of files.
  expect(asksAboutBuild(text, { ...chat, buildJob: { status: 'building', files: { 'a.js': '' } } })).toBe(false)
  expect(asksAboutBuild(text, { ...chat, buildJob: null })).toBe(false)
})
