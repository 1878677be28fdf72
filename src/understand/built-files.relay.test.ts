/*
 * Sends whole turns through a chat with a finished build of three files, then looks at the reply,
 * the files of the job and the calls that reached a model. The tests share one job and one chat,
 * which are made anew before each test. Within a test the order of messages matters, since a yes
 * or an undo answers what was said just before.
 */
import { beforeEach, expect, test } from 'vitest'
import '#agents/offers'
import '#settings/offers'
import '#builder/offers'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { blobRegistry } from '#files/blobs'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { wordsOf } from '../../tests/support/builder-model'
import { savedChat } from '../../tests/support/saved-state'

const around = wholeTurns()
let job: BuildJob

/**
 * The order of the keys counts: maps.css comes first and main.css second in the question and in
 * the list. The three backticks in index.html force a longer fence when it is printed.
 */
const texts = { 'maps.css': 'm {}', 'main.css': 'a {}', 'index.html': '<p>```</p>' }

beforeEach(() => {
  const chat = savedChat('c', ['Build a shop', 'Done'])
  chat.messages[1]!.buildDone = true
  const manifest = Object.keys(texts).map((path) => ({ path }))
  // The files are a copy, so that a deletion can't reach the texts that an undo is compared with.
  job = { ...emptyJob(), jobId20: 'j1', status: 'done', projectName: 'shop', files: { ...texts }, manifest }
  chat.buildJob = job
  state.chats.c = chat
  state.currentChatId = 'c'
})

const say = (text: string): Promise<Message> => around.say(text, 'c')
const told = async (text: string) => (await say(text)).content
const paths = () => Object.keys(job.files!).sort()

const question = 'There is no **mabs.css**. Which one is to be removed: **maps.css**, **main.css**?'

test('a misspelt name deletes nothing until the user has picked a file, and an undo brings it back', async () => {
  expect(await told('delete mabs.css')).toBe(question)
  // With two candidates a bare yes picks neither, so the same question comes again.
  expect(await told('yes')).toBe(question)
  expect(paths()).toEqual(['index.html', 'main.css', 'maps.css'])
  // The number counts in the order of the question, so 2 is main.css.
  const removed = await say('yes 2')
  expect(removed.content).toMatch(/^Removed \*\*main\.css\*\*\. Say \*\*undo\*\* to put it back\.\n\n\[\[ZIP\]\]/)
  expect([paths(), removed.zipName]).toEqual([['index.html', 'maps.css'], 'shop.zip'])
  expect(await told('undo')).toContain('The last change is undone')
  expect(job.files).toEqual(texts)
  expect(await told('delete main.css and maps.css')).toContain('Removed **main.css**, **maps.css**.')
  expect(paths()).toEqual(['index.html'])
  await say('undo')
  await say('delete mabs.css')
  // A refusal that names a candidate must not be taken for a choice of it.
  expect(await told('no, not main.css')).toBe('All right, nothing is removed.')
  expect(job.files).toEqual(texts)
  expect(around.models.asked).toEqual([])
})

test('files are listed, sent and printed as they stand, without a model', async () => {
  expect(await told('Which files are there?')).toContain('Your shop has 3 files:\n\n1. maps.css\n2. main.css')
  const sent = await say('show me main.css')
  expect([sent.fileName, await blobRegistry.get(sent.fileBlobUrl!)!.text()]).toEqual(['main.css', 'a {}'])
  expect(await told('print index.html here')).toContain('````html\n<p>```</p>\n````')
  expect(await told('send me indx.html')).toContain('Did you mean **index.html**?')
  // The yes is good only while the offer of index.html is the last thing said.
  expect((await say('yes please')).fileName).toBe('index.html')
  expect(around.models.asked).toEqual([])
})

test('a question about the build is answered from its files, by one call of a model', async () => {
  Object.assign(state.chats.c!, { build: true })
  around.models.when(() => true, { text: 'It keeps them in the browser.' })
  expect(await told('How does it keep the tasks?')).toBe('It keeps them in the browser.')
  expect(around.models.asked).toHaveLength(1)
  const words = wordsOf(around.models.asked[0]!)
  expect(words).toContain(
    'This chat holds a project build "shop" (status: done). Files written: maps.css, main.css, index.html.',
  )
  expect(words).toContain('[File main.css]')
  await say('What is the capital of France?')
  await say('Thank you!')
  // Two more messages, two more calls: the second call is for the question about France, which
  // carries no file text.
  expect(around.models.asked).toHaveLength(3)
  expect(wordsOf(around.models.asked[1]!)).not.toContain('[File main.css]')
})
