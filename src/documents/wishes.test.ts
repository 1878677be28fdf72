import { expect, test } from 'vitest'
import { officeOrdered } from '#documents/wishes'

test.each([
  ['Make a presentation about solar panels for our school with these two photos', 'slides'],
  ['please create an excel sheet with my budget', 'sheet'],
  ['Write a Word document', 'word'],
  ['Build a sales deck for Monday', 'slides'],
  ['Erstelle eine Präsentation über Katzen', 'slides'],
  ['Haz una hoja de cálculo con mis gastos', 'sheet'],
  ['Crée une présentation sur les abeilles', 'slides'],
])('“%s” wants %s', (text, kind) => {
  expect(officeOrdered(text)).toBe(kind)
})

test.each([
  'Write an Excel formula that adds up column B',
  'Write a mail about my presentation',
  'Create a spreadsheet app for my shop',
  'Make presentation notes for Ann',
  'How do I make a presentation?',
  'Build a website with a slideshow',
  'My presentation is on Monday',
  'Open the presentation',
])('“%s” leaves it to a model', (text) => {
  expect(officeOrdered(text)).toBeNull()
})
