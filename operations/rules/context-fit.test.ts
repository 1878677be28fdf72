/*
 * Exercises how a conversation is kept within its budget and how folded spans are recognised
 * again. Prints are compared with independent calculations, then used to accept or refuse a fold.
 * The budget cases rely on exact JSON sizes, so a change to the helper turns shifts which step of
 * the fitting they reach. The remaining cases cover shortened tool results, lifted messages and
 * the mark of who produced them.
 */
import { createHash } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import {
  applyFold,
  archiveFolded,
  attributeMessage,
  fitContext,
  foldPrint,
  liftToolResult,
  pruneToolResult,
  type Turn,
  verifyFold,
} from '#operations/rules/context-fit'
import { foldPrintSync } from '#rules/hash'
import { expectLittleWork } from '../../tests/support/hostile'

// One test replaces the global crypto object; without this, later tests would compute short prints
// where they expect digests.
afterEach(() => vi.unstubAllGlobals())

const user = (content: string): Turn => ({ role: 'user', content })

const tool = (content: string): Turn => ({ role: 'tool', content })

const system = (content: string): Turn => ({ role: 'system', content })

const note = system('[Older parts…]')

/** The same hash as its definition tells it. */
function slowPrint(text: string): string {
  // The exclusive or comes before the multiplication, and the remainder keeps 64 bits. BigInt is
  // slow but exact, which makes it a fair yardstick. Splitting by the empty string yields UTF-16
  // units, so an emoji counts as two steps.
  let hash = 0xcbf29ce484222325n
  for (const unit of text.split('')) hash = ((hash ^ BigInt(unit.charCodeAt(0))) * 0x100000001b3n) % 2n ** 64n
  return `fnv64:${hash.toString(16).padStart(16, '0')}`
}

test.each([[[]], [[user('日本 🙂 "quoted"')]], [[{ b: 1, a: 'x'.repeat(999) }]]])('the short print of %j', (turns) => {
  expect(foldPrintSync(turns)).toBe(slowPrint(JSON.stringify(turns)))
})

test('the long print is a digest, and the short one where pages have none', async () => {
  const turns = [user('größer')]
  expect(await foldPrint(turns)).toBe(`sha256:${createHash('sha256').update(JSON.stringify(turns)).digest('hex')}`)
  // Without `subtle` the digest call throws, and `foldPrint` falls back to the short print.
  vi.stubGlobal('crypto', {})
  expect(await foldPrint(turns)).toBe(foldPrintSync(turns))
})

const changed = { ok: false, reason: 'fold span changed since the print was taken' }

test('a span is folded only while it is the one that was summed up', async () => {
  const turns = [user('a'), tool('b')]
  const other = [user('a'), tool('c')]
  const [short, long] = [foldPrintSync(turns), await foldPrint(turns)]
  // An empty print means there is nothing to compare with, so even other turns pass.
  expect([applyFold(turns, short), applyFold(other, short), applyFold(other, '')]).toEqual([
    { ok: true },
    changed,
    { ok: true },
  ])
  // A digest can only be computed asynchronously, so `applyFold` refuses such a print instead of
  // calling the span changed.
  expect(applyFold(turns, long)).toEqual({ ok: false, reason: 'sha256 prints need verifyFold' })
  // The last check fails although the turns are the same: where digests exist, `verifyFold`
  // computes one, and it never equals a short print.
  expect([await verifyFold(turns, long), await verifyFold(other, long), await verifyFold(turns, short)]).toEqual([
    { ok: true },
    changed,
    changed,
  ])
})

test('two spans without a print are not the same', async () => {
  // An array that contains itself cannot be written as JSON, so both kinds of print end in the
  // same failure value. Comparing just the texts would declare any two such spans equal.
  const endless: unknown[] = []
  endless.push(endless)
  const failed = { ok: false, reason: 'fold print failed' }
  expect(foldPrintSync(endless)).toBe('fnv64:0')
  expect([applyFold(endless, 'fnv64:0'), await verifyFold(endless, 'fnv64:0')]).toEqual([failed, failed])
})

test('an archive holds its turns as they were', () => {
  const turns = [user('a')]
  const archive = archiveFolded(turns, null, 5)
  // The archive must hold a deep copy; with shared turn objects this change would reach into it.
  turns[0]!.content = 'b'
  expect(archive).toEqual({ kind: 'fold-archive', at: 5, foldPrint: foldPrintSync([user('a')]), turns: [user('a')] })
  // A print that is handed over is kept as it is, not computed anew.
  expect(archiveFolded([], 'sha256:1', 5).foldPrint).toBe('sha256:1')
})

/**
 * Measures 1028 characters as JSON, 1000 of text and 28 around it, so it alone exceeds a budget of
 * 900.
 */
const filler = user('x'.repeat(1000))

/**
 * The line break takes two characters in JSON, so a page of 400 measures 429. The first line
 * counts towards the length given.
 */
const page = (length: number) => tool(`Page one\n${'p'.repeat(length - 9)}`)

const image = user('See [Image: a cat] and [image]')

const without = user('See [image: older image removed] and [image: older image removed]')

// Images go first, then long page reads from the oldest on, then turns before the first user turn.
// With a budget of 1500, 1028 + 430 + 429 is 1887; shortening the page of 401 leaves 1509, still
// too much, yet the page of 400 stays because only longer ones are shortened. With 2100, the first
// page of 900 shrinks to 52, the total drops to 2009 and the second is spared.
test.each([
  ['all that fits', [page(900)], 2000, [page(900)], 0],
  [
    'the three newest images',
    [filler, image, image, image, image, image],
    900,
    [filler, without, without, image, image, image],
    2,
  ],
  [
    'the first line of old page reads',
    [filler, page(401), page(400)],
    1500,
    [filler, tool('Page one\n[Older parts…]'), page(400)],
    1,
  ],
  [
    'page reads that still fit',
    [filler, page(900), page(900)],
    2100,
    [filler, tool('Page one\n[Older parts…]'), page(900)],
    1,
  ],
  [
    'everything from the first user turn on',
    [tool('a'), tool('b'), filler, tool('c')],
    900,
    [note, filler, tool('c')],
    2,
  ],
  ['the prompt', [system('p'), system('q'), tool('a'), filler], 900, [system('p'), system('q'), note, filler], 1],
  ['a conversation that begins with the user', [filler, tool('a'), tool('b')], 900, [filler, tool('a'), tool('b')], 0],
  ['a prompt and its question', [system('p'), filler, tool('a')], 900, [system('p'), filler, tool('a')], 0],
])('a budget leaves %s', (_, turns, budget, left, folded) => {
  // Fitting works on a copied list and puts new objects in place of changed turns, so the caller's
  // conversation must stay untouched.
  const before = structuredClone(turns)
  expect(fitContext(turns, budget)).toEqual({ turns: left, folded, note: folded ? '[Older parts…]' : '' })
  expect(turns).toEqual(before)
})

test('turns that cannot be measured come back as they are', () => {
  // An undefined turn has no JSON text, so measuring throws and the given turns are returned.
  const turns = [user('a'), undefined as never]
  expect(fitContext(turns, 1)).toEqual({ turns, folded: 0, note: '' })
  expect(fitContext(null)).toEqual({ turns: [], folded: 0, note: '' })
})

test('a million characters of open image brackets take no time', () => {
  // Three newer images make this turn the one to be rewritten. It has no closing bracket, so
  // nothing in it may change.
  const turn = user('[image '.repeat(150_000))
  expectLittleWork(() => expect(fitContext([turn, image, image, image]).turns[0]).toEqual(turn))
})

// Lengths count whole characters, so 9000 emoji are 9000 although they take 18000 units. Of 8193
// characters 4096 + 1024 are shown and 3073 omitted.
test.each([
  ['x', 8192, false],
  ['x', 8193, true],
  ['🙂', 9000, true],
])('a result of "%s", %i times, is pruned: %s', (character, count, pruned) => {
  const text = character.repeat(count)
  const shown = `${character.repeat(4096)}\n[… ${count - 5120} characters omitted — the full result is kept in the log …]\n${character.repeat(1024)}`
  expect(pruneToolResult(text)).toEqual({ text: pruned ? shown : text, pruned, originalChars: count })
})

// A `toolResult` wins over the content, and `id` steps in when there is no `tool_call_id`. A turn
// that already is a tool message passes through with its extra fields.
test.each([
  [
    { role: 'assistant', content: 'a', toolResult: 42, id: 'c1' },
    { role: 'tool', content: '42', tool_call_id: 'c1' },
  ],
  [
    { role: 'assistant', content: 'a', tool_call_id: 'c2' },
    { role: 'tool', content: 'a', tool_call_id: 'c2' },
  ],
  [
    { role: 'tool', content: 'a', extra: 1 },
    { role: 'tool', content: 'a', extra: 1 },
  ],
  [null, { role: 'tool', content: '', tool_call_id: '' }],
])('%j becomes a message of its own', (turn, message) => {
  expect(liftToolResult(turn)).toEqual(message)
})

test('a message says who made it', () => {
  const message = { content: 'a' }
  expect(attributeMessage(message, 'tool')).toBe(message)
  expect(message).toEqual({ content: 'a', producer20: 'tool' })
  // An unknown producer such as "assistant" is recorded as "model".
  expect(attributeMessage(null, 'assistant')).toEqual({ producer20: 'model' })
  // Writing to a frozen object throws in a module; the message then comes back without the mark.
  expect(attributeMessage(Object.freeze({}), 'user')).toEqual({})
})
