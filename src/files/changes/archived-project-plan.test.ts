/*
 * Checks how a model's reply becomes lists of files to change, add or remove, measured against a
 * fixed set of project paths.
 */
import { expect, test } from 'vitest'
import { readPlan } from '#files/changes/archived-project-plan'

/**
 * The first path writes "é" as two signs, and "old page.html" ends like "page.html", so loose
 * matching would show.
 */
const paths = [
  'Cafe\u0301 Müller/index.html',
  'My website (2)/index.html',
  'My website (2)/old page.html',
  'My website (2)/page.html',
  'app/main.py',
]
const [cafe, site, oldPage, page, main] = paths as [string, string, string, string, string]

test.each<[string, { change?: string[]; add?: string[]; remove?: string[] } | null]>([
  ['Café Müller/index.html', { change: [cafe] }],
  [`1. \`${site}\`\n2. ${main}`, { change: [site, main] }],
  [`Both ${oldPage} and main.py.`, { change: [oldPage, main] }],
  [page, { change: [page] }],
  [`cut| ${oldPage} (unused)`, { remove: [oldPage] }],
  ['new| My website (2)/opening hours.html', { add: ['My website (2)/opening hours.html'] }],
  ['new| app/hours.py for the hours', { add: ['app/hours.py'] }],
  ['I can’t tell.', null],
])('the answer %j', (reply, plan) => {
  // Each row names just its filled lists; the others must be empty.
  expect(readPlan(reply, paths)).toEqual(plan && { change: [], add: [], remove: [], everywhere: [], ...plan })
})
