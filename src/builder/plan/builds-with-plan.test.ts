/*
 * Checks the builds that need no planning of their own: a pasted file, a conversion to another
 * language and a drawn tree. The small readers of text are tried first, then the seed functions
 * that turn their results into a job on the chat. A conversion in parts also goes through
 * takeNextPart and joinParts, in that order.
 */
import { expect, test } from 'vitest'
import { scopeAllows20 } from '#builder/finished/which-files'
import {
  convertLangOf75,
  convertTargetOf,
  editProjectNameOf,
  explicitTreeOf,
  joinParts,
  pasteFileNameOf,
  seedConvertBuild,
  seedEditBuild,
  seedTreeBuild,
  splitPasteForBuild,
  takeNextPart,
} from '#builder/plan/builds-with-plan'
import { newChat } from '#chats/new-chat'

/**
 * 19 characters by 80 lines are 1520, just above the 1500 that a paste needs.
 */
const code = 'const answer = 42;\n'.repeat(80)

test('a file of code with a sentence around it is split into the two', () => {
  expect(splitPasteForBuild(`add a /help command\n${code}`)).toEqual({
    instruction: 'add a /help command',
    code: code.trim(),
  })
  // Here the request stands behind the code, and is taken because nothing stands before it. The
  // fence lines count as code while splitting and are cut off afterwards.
  expect(splitPasteForBuild(`\`\`\`js\n${code}\`\`\`\nadd a menu`)).toEqual({
    instruction: 'add a menu',
    code: code.trim(),
  })
})

// The first has more than the 1200 characters of code needed, but the whole message is under 1500.
// In the last, about 900 of 2761 characters are code, a third where 55 percent are required.
test.each([
  ['too little code', code.slice(0, 1400)],
  ['a question', `what does this do?\n${code}`],
  ['a text with some code', `${'A sentence that tells a story. '.repeat(60)}\n${code.slice(0, 900)}`],
])('%s is no file to be changed', (_, text) => {
  expect(splitPasteForBuild(text)).toBeNull()
})

// The known name goes first, without its folders. “my file.html” has a space and is passed over
// for the name in the request; only then does the code itself tell, and SQL tells nothing.
test.each([
  ['', 'x', 'src/bot.py', 'bot.py'],
  ['change shop.html please', 'x', 'my file.html', 'shop.html'],
  ['', 'import os\nprint(1)', null, 'main.py'],
  ['', 'const a = 1', null, 'index.js'],
  ['', 'SELECT 1;', null, null],
])('“%s” with “%s” in %s is %s', (instruction, text, known, name) => {
  expect(pasteFileNameOf(instruction, text, known)).toBe(name)
})

test.each([
  ['please add a reminder feature to the bot', 'Reminder Feature'],
  ['I want to fix the start of the game in this.', 'Start of the Game'],
  ['', 'Updated Project'],
])('“%s” names the project “%s”', (instruction, name) => {
  expect(editProjectNameOf(instruction)).toBe(name)
})

// “pyhton” passes because at least two of the letters t, h, o and n follow its “py”; “game” has
// none of them. The search ends at the first such word, so the “python” behind “pygame” isn't
// reached.
test.each([
  ['convert it to pyhton', 'python'],
  ['convert the pygame project to python', null],
  ['as a Node.js app', 'javascript'],
  ['TypeScript please', 'typescript'],
])('“%s” speaks of %s', (text, language) => {
  expect(convertLangOf75(text)).toBe(language)
})

// Leaving out the understanding lets the words decide, so “version” is enough. Null is different:
// it stands for an understanding that failed to come, and nothing is converted.
test('only a wish to convert is one, not a new script in another language', () => {
  const wants = (what_user_wants: string) => ({ intent: 'update_app' as const, what_user_wants, requirements: [] })
  expect(convertTargetOf('now in python', wants('Convert the app to Python'))).toBe('python')
  expect(convertTargetOf('write a python script too', wants('A small Python script'))).toBeNull()
  expect(convertTargetOf('a python version')).toBe('python')
  expect(convertTargetOf('a python version', null)).toBeNull()
})

test('a file is changed at once, unless the user has put builds on hold', () => {
  const chat = newChat('Bot', {})
  expect(seedEditBuild(chat, { instruction: 'add a menu', code })).toBe(true)
  expect(chat.buildJob).toMatchObject({
    manifest: [{ path: 'index.js', desc: 'add a menu', seed: true }],
    seedFiles: { 'index.js': code },
    projectName: 'Menu',
  })
  expect(chat.conv20?.holdBuilds).toBe(false)
  const held = newChat('Held', { holdUntil20: Date.now() + 9999 })
  // A sentence instead of true means that the build didn't begin. The hold is looked at before the
  // job is put on the chat, so none is there.
  expect(seedEditBuild(held, { instruction: '', code })).toMatch(/^Holding/)
  expect(held.buildJob).toBeUndefined()
})

test('a long project is converted part by part, and ends as one', () => {
  const chat = newChat('Shop', {})
  // a.js and b.js together exceed 42,000 characters, so b.js opens a second part, which c.js still
  // fits into. The picture is marked as binary and adds nothing.
  const files = { 'a.js': 'a'.repeat(30_000), 'b.js': 'b'.repeat(30_000), 'c.js': 'c', 'logo.png': 'x'.repeat(99_999) }
  seedConvertBuild(chat, { files, binaryFiles116: { 'logo.png': true }, projectName: 'Shop' }, 'python')
  const job = chat.buildJob!
  expect(job.specText20).toMatch(/^CONVERT THIS PROJECT TO PYTHON[\s\S]*### a\.js/)
  expect(job.nextPart75).toMatchObject({ totalParts: 2, part: 1 })
  // The file is planned but not written yet, which keeps the next part waiting.
  Object.assign(job, { manifest: [{ path: 'a.py' }], files: {} })
  expect(takeNextPart(job)).toBe(false)
  job.files = { 'a.py': '1' }
  expect(takeNextPart(job)).toBe(true)
  expect([job.manifest, job.specText20?.includes('### c.js'), job.specText20?.includes('### a.js')]).toEqual([
    [],
    true,
    false,
  ])
  // No part remains now, so joinParts may put the files written earlier before those of the last
  // part.
  job.manifest = [{ path: 'b.py' }]
  expect(takeNextPart(job)).toBe(false)
  joinParts(job)
  expect(job.manifest.map(({ path }) => path)).toEqual(['a.py', 'b.py'])
})

test('a drawn tree is built as it is drawn, and nothing outside of the project', () => {
  const tree = `Build this:
shop/
├── src/
│   ├── bot.js        # the bot
│   └── lib/
│       └── store.js
├── index.js
├── ../evil.js
├── logo.png
└── README.md, name it mybot.js`
  const drawn = explicitTreeOf(tree)!
  expect(drawn).toEqual({
    files: ['src/bot.js', 'src/lib/store.js', 'index.js', '../evil.js'],
    nameIt: 'mybot.js',
  })
  // Four files are the least for a tree, and this leaves three. The picture isn't a kind that
  // counts, and the comma sticks to README.md and spoils its ending.
  expect(explicitTreeOf(tree.replace('├── index.js\n', ''))).toBeNull()
  const chat = newChat('Shop', {})
  expect(seedTreeBuild(chat, drawn, tree)).toBeNull()
  // “../evil.js” was read from the drawing but is dropped here. The new name goes to index.js,
  // since only an entry file outside of any folder is renamed, and src/bot.js lies in one.
  expect(chat.buildJob?.manifest?.map(({ path }) => path)).toEqual(['src/bot.js', 'src/lib/store.js', 'mybot.js'])
  expect(chat.buildJob?.projectName).toBe('mybot')
  // Whatever the text of the order names without its folder.
  expect(chat.buildJob!.manifest!.every(({ path }) => scopeAllows20(chat.buildJob!, path))).toBe(true)
})

// “tests” has no slash, but the next line is drawn deeper, and that makes it a folder. For run.js,
// back at depth 1, only “tests” is put in front and “unit” is left out.
test('folders are drawn with and without a slash', () => {
  const drawn = explicitTreeOf(`build this:
├── src/
│   └── index.js
├── tests
│   ├── unit
│   │   └── index.js
│   └── run.js
└── package.json`)
  expect(drawn?.files).toEqual(['src/index.js', 'tests/unit/index.js', 'tests/run.js', 'package.json'])
})
