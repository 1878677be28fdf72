import { expect } from 'vitest'
import { test } from './support/app'
import { savedChat, savedState, startWith } from './support/saved-state'

const files = {
  'about.html': '<!doctype html><html><body><h1>About</h1><a href="index.html">Back</a></body></html>',
  'index.html': `<!doctype html><html><head><title>To do</title><link rel="stylesheet" href="style.css"></head>
<body><h1>To do</h1><form><input name="what" aria-label="What"><button>Add</button></form><ul></ul><a href="about.html">About</a>
<script type="module" src="js/app.js"></script></body></html>`,
  'style.css': 'h1 { color: rgb(1, 2, 3) }',
  'js/app.js': `import { keep, kept } from './store.js'
const list = document.querySelector('ul')
const show = () => { list.innerHTML = kept().map((one) => '<li>' + one + '</li>').join('') }
document.querySelector('form').onsubmit = (event) => {
  event.preventDefault()
  keep(event.target.what.value)
  show()
}
show()`,
  'js/store.js': `export const kept = () => JSON.parse(localStorage.getItem('todo') || '[]')
export const keep = (what) => localStorage.setItem('todo', JSON.stringify([...kept(), what]))`,
}

test('the files of a build are edited beside its chat, and its page is tried there', async ({ page }) => {
  const chat = savedChat('c', ['Build a to-do list', 'It is ready.'])
  chat.buildJob = { jobId20: 'j1', status: 'done', projectName: 'To do', files }
  chat.conv20 = { holdBuilds: false } as never
  await startWith(page, [chat])
  await page.goto('/')
  await page.locator('#promptInput').fill('/canvas')
  await page.keyboard.press('Enter')
  const canvas = page.locator('#canvas20')
  await canvas.getByRole('button', { name: 'App', exact: true }).click()
  const shown = page.frameLocator('#canvasPage')
  await shown.getByLabel('What').fill('Water the beans')
  await shown.getByRole('button', { name: 'Add' }).click()
  await shown.getByText('Water the beans').waitFor()
  await shown.getByRole('link', { name: 'About' }).click()
  await shown.getByRole('link', { name: 'Back' }).click()
  await shown.getByText('Water the beans').waitFor()

  await canvas.getByRole('button', { name: 'Files' }).click()
  await canvas.getByRole('button', { name: 'style.css' }).click()
  await canvas.getByLabel('File editor').fill('h1 { color: rgb(9, 9, 9) }')
  await canvas.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText('Saved style.css').waitFor()
  await canvas.getByRole('button', { name: 'App', exact: true }).click()
  const heading = shown.getByRole('heading', { name: 'To do' })
  await expect.poll(() => heading.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(9, 9, 9)')
  // What was entered outlives a change of the page, and the app itself.
  await shown.getByText('Water the beans').waitFor()
  await expect.poll(async () => JSON.stringify(await savedState(page))).toContain('pageStore')
  await page.reload()
  await page.locator('#promptInput').fill('/canvas')
  await page.keyboard.press('Enter')
  await canvas.getByRole('button', { name: 'App', exact: true }).click()
  await shown.getByText('Water the beans').waitFor()
})
