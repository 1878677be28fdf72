/*
 * Runs `assemble` on small pages and compares the HTML that comes out. Where a test passes a
 * temporary folder, its directories act as the rooms, while icons still come from the real
 * `src/kit/icons.json`.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
// @ts-expect-error a plain script without types
import { assemble } from './page-fragments.mjs'

/**
 * Call it only inside a running test, since the folder's removal hangs on that test's end.
 */
function withFiles(files: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), 'fragments-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  return folder
}

test('rooms join the page by being there, each once, and comments stay behind', () => {
  const folder = withFiles({
    'shell/page.html': '<main><!-- include chats/list.html --></main>',
    'chats/list.html': '<ul></ul><!-- why -->',
    'chats/page.html': '<!-- one\n     more -->\n<dialog>chat</dialog>',
    'voice/page.html': '<dialog>call</dialog>',
  })
  const page = "<!-- include shell/page.html -->\n<!-- every room's page.html -->"
  // `chats` sorts before `voice`, with a blank line as the joiner. `shell/page.html` doesn't come
  // again, because the include by name has already used it.
  expect(assemble(page, folder)).toBe('<main><ul></ul></main>\n<dialog>chat</dialog>\n\n<dialog>call</dialog>')
  expect(() => assemble('<!-- include shell/nothing.html -->', folder)).toThrow('src/shell/nothing.html')
})

test('a control stays hidden until some room says that its feature is built', () => {
  const bar = '<button hidden data-feature="goals">G</button><button hidden data-feature="feed">F</button>'
  const folder = withFiles({ 'goals/page.html': '<!-- feature goals -->' })
  // The mark for goals arrives after the buttons, yet still counts: features are gathered once all
  // rooms have joined the page.
  expect(assemble(`${bar}<!-- every room's page.html -->`, folder)).toBe(
    '<button>G</button><button hidden data-feature="feed">F</button>',
  )
})

test('an icon that the table lacks ends the build', () => {
  expect(assemble('<!-- icon search -->')).toContain('href="#icon-search"')
  expect(assemble('<!-- icons -->')).toContain('<symbol id="icon-search"')
  expect(() => assemble('<!-- icon nothing -->')).toThrow('no icon "nothing"')
})
