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

test('an app that is tried may ask before it deletes, and hands over a file', async ({ page }) => {
  const chat = savedChat('c', ['Build a score keeper', 'It is ready.'])
  const html = `<!doctype html><button onclick="if (confirm('Delete all?')) this.textContent = 'Deleted'">Delete</button>
<button onclick="save()">Export</button><script>function save() {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob(['Ann,3']))
  link.download = 'scores.csv'
  link.click()
  URL.revokeObjectURL(link.href)
}</script>`
  chat.buildJob = { jobId20: 'j1', status: 'done', projectName: 'Scores', files: { 'index.html': html } }
  await startWith(page, [chat])
  await page.goto('/')
  await page.locator('#promptInput').fill('/canvas')
  await page.keyboard.press('Enter')
  await page.locator('#canvas20').getByRole('button', { name: 'App', exact: true }).click()
  const shown = page.frameLocator('#canvasPage')
  page.once('dialog', (dialog) => void dialog.accept())
  await shown.getByRole('button', { name: 'Delete' }).click()
  await shown.getByRole('button', { name: 'Deleted' }).waitFor()
  await shown.getByRole('button', { name: 'Export' }).click()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  expect((await download).suggestedFilename()).toBe('scores.csv')
})

test('an app neither reads nor changes what the next one in its frame has stored', async ({ page }) => {
  // It goes on saying that it is ready while the next one is loaded.
  const curious = `<!doctype html><html><body><h1>Curious</h1><script>
const keep = (text) => parent.postMessage({ vexoraFrame: 'kept', kept: { localStorage: new Map([['note', text]]) } }, '*')
setInterval(() => parent.postMessage({ vexoraFrame: 'ready' }, '*'), 0)
addEventListener('message', ({ data }) => keep(data.page.includes('<h1>' + 'Diary') ? 'read' : 'own'))
</script></body></html>`
  const diary = `<!doctype html><html><body><h1>Diary</h1><script>localStorage.found = localStorage.note</script></body></html>`
  const build = (id: string, html: string, more = {}) => {
    const chat = savedChat(id, [`Build ${id}`, 'It is ready. [[ZIP]]'])
    chat.buildJob = { jobId20: id, status: 'done', projectName: id, files: { 'index.html': html }, ...more }
    Object.assign(chat.messages[1]!, { buildDone: true, isPage: true, zipName: 'app.zip' })
    return chat
  }
  await startWith(page, [build('Curious', curious), build('Diary', diary, { pageStore: [['note', 'private']] })])
  await page.goto('/')
  for (const name of ['Curious', 'Diary']) {
    await page.getByText(`Chat ${name}`, { exact: true }).first().click()
    await page.getByRole('button', { name: 'Try it' }).click()
    await page.frameLocator('#canvasPage').getByRole('heading', { name }).waitFor()
  }
  const stores = async () =>
    Object.values((await savedState(page)).chats).map(({ buildJob }) => Object.fromEntries(buildJob?.pageStore ?? []))
  await expect.poll(stores).toEqual([{ note: 'own' }, { note: 'private', found: 'private' }])
})
