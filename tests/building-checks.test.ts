/*
 * Checks that the app tries out what a model has built before handing it over. Three builds run
 * one after another on the same page: a web page with a mistake that gets mended, a Node program
 * with one, and a page whose mistake the model never mends. `buildsProject` scripts the model for
 * each, and the kinds of calls the model receives show whether mending took place.
 */
import { expect } from 'vitest'
import { goesOnPhone, test } from './support/app'
import { buildsProject, callOf, wordsOf } from './support/builder-model'
import { answer, ask, isConnected } from './support/talk'

const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/** All that ordinary pages do, and a bare frame doesn't let them. */
const files = {
  'store.js': `export const all = () => JSON.parse(localStorage.getItem('list') || '[]')
export function keep(text) { localStorage.setItem('list', JSON.stringify([...all(), text])) }`,
  'app.js': `import { all, keep } from './store.js'
const draw = () => { document.querySelector('#list').innerHTML = all().map((text) => '<li>' + text + '</li>').join('') }
document.querySelector('#form').addEventListener('submit', (event) => {
  event.preventDefault()
  keep(document.querySelector('#item').value)
  draw()
})
document.querySelector('#item').focus()
draw()`,
  'index.html': `<!doctype html>
<html lang="en"><head><title>List</title></head><body>
<img id="dot" src="data:image/png;base64,${dot}" alt=""><h1>My list</h1>
<form id="form"><input id="item"><button>Add</button></form><ul id="list"></ul>
<script type="module" src="app.js"></script>
</body></html>`,
}

/**
 * Adding an item goes through the form, the imported module and the storage before the text can
 * appear, so these few steps try them all.
 */
const steps = [
  { action: 'fill', selector: '#item', value: 'Buy milk' },
  { action: 'click', selector: 'button' },
  { action: 'assertText', text: 'Buy milk' },
  { action: 'assertVisible', selector: '#dot' },
]

test('what is built is tried: a page and a program that fail are mended, and what nobody can mend is held back until the user takes it', async ({
  page,
  models,
  expectError,
}) => {
  // The browser also reports what goes wrong in the page on trial.
  expectError(/store is not defined|autofocus|nothing is not defined/)
  const calls = () => models.asked.map((asked) => callOf(wordsOf(asked))).filter(Boolean)
  const build = async () => {
    await ask(page, 'Build me a to-do list')
    await answer(page, 'Shall I build it?')
    await ask(page, 'yes')
  }
  const buildAnew = async (project: Parameters<typeof buildsProject>[1]) => {
    await page.getByRole('button', { name: 'New chat' }).first().click()
    // Has to come before the new script: it clears the answers of the last project and the log
    // from which `calls` reads.
    models.reset()
    buildsProject(models, project)
    await build()
  }
  // Takes the proper review and gives each of its items the steps above, so that there is
  // something to carry out.
  const review = (good: string) => {
    const { items } = JSON.parse(good)
    return { json: { items: items.map((item: object) => ({ ...item, test: { steps } })) } }
  }
  // The two spaces make sure that the indented call is changed and not the import. `store` is
  // declared nowhere, but the line runs only when the form is submitted, so merely loading the
  // page raises no error.
  const broken = { 'app.js': files['app.js'].replace('  keep(', '  store.keep(') }
  buildsProject(models, { files, broken, faults: { review: [review] } })
  await page.goto('/')
  await isConnected(page)
  await build()
  // Puts the focus in the prompt while the build runs. The page on trial calls `focus()` as soon
  // as it loads and must not take it away.
  await page.locator('#promptInput').click()
  await answer(page, 'Your to-do list is ready.')
  // Three files are written, and one mending is enough. It comes before the review, which thus
  // sees the mended files.
  expect(calls()).toEqual(['plan', 'write', 'write', 'write', 'mend', 'review'])
  // The page has asked for the keys, and the user has kept them.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('promptInput')
  await page.locator('iframe').waitFor({ state: 'detached' })

  const { sessions } = await page.evaluate(() => fetch('/relay/health').then((answer) => answer.json()))
  const program = {
    'util.js': 'exports.add = (a, b) => a + b',
    'index.js': "console.log(require('./util').add(1, 2))",
  }
  await buildAnew({ files: program, broken: { 'util.js': 'exports.add = (a, b) => a + c' } })
  await answer(page, 'node index.js')
  // A program can be run only where there is a sandbox. There `c` fails as undefined and is mended
  // once, while elsewhere the mistake goes unnoticed and nothing is mended.
  expect(calls().filter((call) => call === 'mend')).toHaveLength(sessions.sandbox ? 1 : 0)

  // The text is added before the failing call, so the page shows something worth looking at
  // although its code breaks.
  const code = "document.body.append('Here is your list.')\nnothing()"
  const html = '<!doctype html><html lang="en"><body><h1>List</h1><script src="app.js"></script></body></html>'
  // Both answers contain no file, so the mistake stays and the page is held back.
  const faults = { mend: ['I see no mistake.', 'It looks fine.'] }
  await buildAnew({ files: { 'app.js': code, 'index.html': html }, faults })
  await answer(page, 'When the page is opened, its code fails in app.js: ReferenceError: nothing is not defined')
  await goesOnPhone(page)
  await page.getByRole('button', { name: 'Look at it' }).click()
  await page.frameLocator('.build-review iframe').getByText('Here is your list.').waitFor()
  await page.getByRole('button', { name: 'Take it as it is' }).click()
  await answer(page, 'Here is your to-do list, as it is.')
})
