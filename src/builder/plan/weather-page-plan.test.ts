/*
 * Pins down how the plan of a weather page is reshaped, and which plans come back as they were.
 * The reshaped ones are compared as strings of path and requirement ids, so the order of files and
 * ids counts too.
 */
import { expect, test } from 'vitest'
import { validateWeatherWebPlan35 } from '#builder/plan/weather-page-plan'

const file = (path: string, ...req: string[]) => ({ path, desc: '', req })
const spec = (claim: string, specText = '') => ({ requirements: [{ type: 'appKind', claim }], specText })
const shown = (plan: ReturnType<typeof validateWeatherWebPlan35>) =>
  plan.map(({ path, req }) => [path, ...req].join(' '))

test('a weather page gets one script, and what is missing', () => {
  // Both scripts become one app.js, which takes over their ids with r2 named once; the stylesheet
  // keeps its own name.
  const plan = [file('api.js', 'r1', 'r2'), file('looks.css'), file('main.mjs', 'r2', 'r3'), file('index.html')]
  expect(shown(validateWeatherWebPlan35(plan, spec('A weather app')))).toEqual([
    'index.html',
    'app.js r1 r2 r3',
    'looks.css',
  ])
  // Page and stylesheet are missing here, and the added ones cite r1 as the script does.
  expect(shown(validateWeatherWebPlan35([file('a.js', 'r1')], spec('Weather')))).toEqual([
    'index.html r1',
    'app.js r1',
    'style.css r1',
  ])
})

test.each([
  ['with a server', [file('a.js'), file('b.js')], spec('Weather with a database')],
  ['with named files', [file('a.js'), file('b.js')], spec('Weather', 'Put it into main.js')],
  ['with scripts in a folder', [file('src/a.js')], spec('Weather')],
  ['for something else', [file('a.js'), file('b.js')], spec('A clock')],
])('a plan %s stays as it is', (_, plan, given) => {
  expect(validateWeatherWebPlan35(plan, given)).toEqual(plan)
})
