import { expect, test } from 'vitest'
import {
  buildVerb20,
  contentDeliverable87,
  singleFileAskOf,
  softwareEvidence87,
  storyContentRequest87,
} from '#builder/turn-shape'

test.each([
  ['bild a chess game', true],
  ['make a todo list', true],
  ['How do I build an app?', false],
  ['build apps', false],
  ['my app is fine', false],
  ['', false],
])('"%s" orders a build: %s', (text, orders) => {
  expect(buildVerb20(text)).toBe(orders)
})

test.each([
  ['Write a poem about my dashboard', true, true, false],
  ['Write a poem and build a landing page for it', true, true, false],
  ['Build a landing page and write a poem for it', true, false, true],
  ['Create a React dashboard', false, false, true],
  ['A bedtime story about a fox', true, false, false],
  ['Write a letter. My app is called Fox', true, true, false],
  ['Make a shop for lamps', false, false, false],
])('"%s" wants writing: %s, about software: %s, or software itself: %s', (text, ...verdict) => {
  expect([contentDeliverable87(text), storyContentRequest87(text), softwareEvidence87(text)]).toEqual(verdict)
})

test.each([
  ['A bot, but only the ./bot.py', 'bot.py'],
  ['A config.json version of it', 'config.json'],
  ['Write a small index.html file for me', 'index.html'],
  ['Build something in bot.py that greets, and keep bot.py short', 'bot.py'],
  ['Build app.js and index.html', null],
  ['A page with index.html', null],
  ['A to-do list', null],
])('"%s" asks for one file: %s', (text, file) => {
  expect(singleFileAskOf(text)).toBe(file)
})
