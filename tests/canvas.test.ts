/*
 * Opens finished builds from saved chats in the canvas, uses their pages inside a frame, edits a
 * file and checks what each page keeps in its store. `build` makes a chat with a finished job out
 * of a set of files, so no model has to write anything. The first build is a small app whose list
 * has to outlive navigation, an edit and a reload. The other two are opened in turn to see that
 * the store of one doesn't reach the other.
 */
import { expect } from 'vitest'
import type { Chat } from '#core/records'
import { test } from './support/app'
import { savedChat, savedState, startWith } from './support/saved-state'

/**
 * Between them they need relative links, a stylesheet, modules that import from a folder, a form,
 * a confirm dialog, a download and localStorage, so the preview has to provide all of these.
 */
const files = {
  'about.html': '<!doctype html><html><body><h1>About</h1><a href="index.html">Back</a></body></html>',
  'index.html': `<!doctype html><html><head><title>To do</title><link rel="stylesheet" href="style.css"></head>
<body><h1>To do</h1><form><input name="what" aria-label="What"><button>Add</button></form><ul></ul><a href="about.html">About</a>
<button onclick="if (confirm('Delete all?')) this.textContent = 'Deleted'">Delete</button><button onclick="save()">Export</button>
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
show()
window.save = () => {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob(kept()))
  link.download = 'to-do.csv'
  link.click()
  URL.revokeObjectURL(link.href)
}`,
  'js/store.js': `export const kept = () => JSON.parse(localStorage.getItem('todo') || '[]')
export const keep = (what) => localStorage.setItem('todo', JSON.stringify([...kept(), what]))`,
}

/** It goes on saying that it is ready while the next one is loaded. */
const curious = `<!doctype html><html><body><h1>Curious</h1><script>
const keep = (text) => parent.postMessage({ vexoraFrame: 'kept', kept: { localStorage: new Map([['note', text]]) } }, '*')
setInterval(() => parent.postMessage({ vexoraFrame: 'ready' }, '*'), 0)
addEventListener('message', ({ data }) => keep(data.page.includes('<h1>' + 'Diary') ? 'read' : 'own'))
</script></body></html>`
/**
 * Copies its own note under a second key, so the saved store tells which note the page was given.
 */
const diary = `<!doctype html><html><body><h1>Diary</h1><script>localStorage.found = localStorage.note</script></body></html>`

/**
 * `more` is spread last, so it can add to the job or replace its fields. The second message is the
 * reply, and it carries the marks of a finished build.
 */
function build(id: string, files: Record<string, string>, more = {}): Chat {
  const chat = savedChat(id, [`Build ${id}`, 'It is ready. [[ZIP]]'])
  chat.buildJob = { jobId20: id, status: 'done', projectName: id, files, ...more }
  chat.conv20 = { holdBuilds: false } as never
  Object.assign(chat.messages[1]!, { buildDone: true, isPage: true, zipName: 'app.zip' })
  return chat
}

test('the files of a build are edited beside its chat, and its page is tried there, which may ask, hand over a file, and has a store of its own', async ({
  page,
}) => {
  const others = [
    build('Curious', { 'index.html': curious }),
    build('Diary', { 'index.html': diary }, { pageStore: [['note', 'private']] }),
  ]
  await startWith(page, [build('To do', files), ...others])
  await page.goto('/')
  await page.locator('#promptInput').fill('/canvas')
  await page.keyboard.press('Enter')
  const canvas = page.locator('#canvas20')
  await canvas.getByRole('button', { name: 'App', exact: true }).click()
  // A frame locator looks for its frame anew at each use, so it still works after the page in it
  // was replaced or the app reloaded.
  const shown = page.frameLocator('#canvasPage')
  await shown.getByLabel('What').fill('Water the beans')
  await shown.getByRole('button', { name: 'Add' }).click()
  await shown.getByText('Water the beans').waitFor()
  await shown.getByRole('link', { name: 'About' }).click()
  await shown.getByRole('link', { name: 'Back' }).click()
  // The list is drawn from the store as the page loads, so the entry can be back only if the store
  // outlived the way to the other page.
  await shown.getByText('Water the beans').waitFor()

  // Without a listener Playwright dismisses dialogs; `confirm` would then give false, and the
  // button would stay "Delete".
  page.once('dialog', (dialog) => void dialog.accept())
  await shown.getByRole('button', { name: 'Delete' }).click()
  await shown.getByRole('button', { name: 'Deleted' }).waitFor()
  await shown.getByRole('button', { name: 'Export' }).click()
  // The export is held until "Save" is pressed in the app, outside the frame. Waiting starts
  // before that press, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  expect((await download).suggestedFilename()).toBe('to-do.csv')

  await canvas.getByRole('button', { name: 'Files' }).click()
  await canvas.getByRole('button', { name: 'style.css' }).click()
  await canvas.getByLabel('File editor').fill('h1 { color: rgb(9, 9, 9) }')
  await canvas.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText('Saved style.css').waitFor()
  await canvas.getByRole('button', { name: 'App', exact: true }).click()
  const heading = shown.getByRole('heading', { name: 'To do' })
  // The stylesheet began with rgb(1, 2, 3), so the new colour shows that the page was built again
  // from the saved file.
  await expect.poll(() => heading.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(9, 9, 9)')
  // What was entered outlives a change of the page, and the app itself.
  await shown.getByText('Water the beans').waitFor()
  // Reloading before the store has reached the saved state could lose the entry, so this waits for
  // it.
  await expect.poll(async () => JSON.stringify(await savedState(page))).toContain('pageStore')
  await page.reload()
  await page.locator('#promptInput').fill('/canvas')
  await page.keyboard.press('Enter')
  await canvas.getByRole('button', { name: 'App', exact: true }).click()
  await shown.getByText('Water the beans').waitFor()

  // The order matters: "Curious" goes on sending messages while "Diary" takes its place, which is
  // when the two could be confused.
  for (const name of ['Curious', 'Diary']) {
    await page.getByText(`Chat ${name}`, { exact: true }).first().click()
    await page.getByRole('button', { name: 'Try it' }).click()
    await page.frameLocator('#canvasPage').getByRole('heading', { name }).waitFor()
  }
  const storeOf = async (id: string) =>
    Object.fromEntries((await savedState(page)).chats[id]?.buildJob?.pageStore ?? [])
  // "Curious" writes "read" if it is sent a page with the Diary heading, otherwise "own". Its
  // script joins that heading from two strings, so its own source doesn't contain it and isn't
  // mistaken for the other page.
  await expect.poll(() => storeOf('Curious')).toEqual({ note: 'own' })
  // `found` equals the saved note, so "Diary" was given its own store, and nothing "Curious" sent
  // has replaced it.
  await expect.poll(() => storeOf('Diary')).toEqual({ note: 'private', found: 'private' })
})
