/*
 * Pins which wordings yield one file path and which yield null; answers are compared exactly, so a
 * leading "./" must already be gone.
 */
import { expect, test } from 'vitest'
import { singleFileAskOf } from '#builder/finished/one-file-asked'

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
