/*
 * Checks the makers of QR codes, passwords and pictures of code by what comes out of them. A QR
 * grid is painted into pixels and read back with jsQR, so the proof is the text itself and not a
 * pattern of modules. Passwords are random, so they are judged by repetition and by counting
 * signs. Of the pictures of code, only the splitting into coloured lines and the wrapping are
 * tested, which need no canvas.
 */
import jsQR from 'jsqr'
import { expect, test } from 'vitest'
import { loadHighlighter76 } from '#files/libraries'
import { CLASSES, generate } from '#tools/made-here/password'
import { tokenizeLines40, wrapLines40 } from '#tools/made-here/picture-of-code'
import { buildGrid, calledByPeople } from '#tools/made-here/qr-code'

/** Reads a code as a camera would, with four pixels to a module. */
function readCode(grid: number[][]): string | undefined {
  const cell = 4
  // Four light modules go on either side, so a grid of 21 modules becomes (21 + 8) × 4 = 116
  // pixels wide.
  const side = (grid.length + 8) * cell
  const pixels = new Uint8ClampedArray(side * side * 4).fill(255)
  for (let y = 0; y < side; y += 1) {
    for (let x = 0; x < side; x += 1) {
      // In the margin the index is negative or past the end, which gives undefined and so stays
      // light.
      const isDark = grid[Math.floor(y / cell) - 4]?.[Math.floor(x / cell) - 4]
      if (isDark) pixels.fill(0, (y * side + x) * 4, (y * side + x) * 4 + 3)
    }
  }
  return jsQR(pixels, side, side)?.data
}

test.each(['https://lakes.example/ice?thick=15&day=1', ' Grüße aus Graz ', '冰湖 🧊', 'x'.repeat(2000)])(
  'the code of "%s" says just that',
  (text) => {
    expect(readCode(buildGrid(text).grid)).toBe(text)
  },
)

// 2000 times “x” is 2000 bytes and fits, but “冰” takes three bytes in UTF-8: its 6000 pass the
// limit on characters and fail only when the code is made.
test.each([
  ['  ', 'nothing to encode'],
  ['x'.repeat(2001), '2001 characters — the limit is 2000'],
  ['冰'.repeat(2000), 'more room than there is'],
])('what makes no code fails', (text, why) => {
  expect(() => buildGrid(text)).toThrow(why)
})

// Where a contact has FN, its N is left out, and a folded line stays with its note. A field that
// the Wi-Fi pattern doesn't know, such as X, makes the whole content the name, so that nothing in
// it goes unseen.
test.each([
  ['WIFI:T:WPA;S:Casa78;P:lemon-tree-42;;', 'Wi-Fi Casa78'],
  ['WIFI:S:Tom\\;s \\"Net\\";T:WPA;P:x;;', 'Wi-Fi Tom;s "Net"'],
  ['BEGIN:VCARD\nVERSION:3.0\nN:Lee;Anna\nFN:Anna Lee\nTEL:123\nEND:VCARD', 'Anna Lee, 123'],
  [
    'BEGIN:VCARD\nFN:Anna Lee\nNOTE:The key lies\n  below the pot\nEND:VCARD',
    'Anna Lee, The key lies\n  below the pot',
  ],
  ['MECARD:N:Lee,Anna;TEL:123;;', 'Lee,Anna, 123'],
  ['WIFI:T:WPA;S:Casa;P:x;X:The key lies below the pot;;', 'WIFI:T:WPA;S:Casa;P:x;X:The key lies below the pot;;'],
  ['https://lakes.example/?S:1;', 'https://lakes.example/?S:1;'],
  ['My wifi: S:1;', 'My wifi: S:1;'],
])('the code of %j is called “%s”', (content, name) => expect(calledByPeople(content)).toBe(name))

const kindsIn = (password: string) =>
  Object.values(CLASSES).map((signs) => [...password].some((sign) => signs.includes(sign)))

test('a password has a sign of each kind, and none of those that are not wanted', () => {
  // With four signs for four kinds, each kind must come exactly once. One lucky draw would prove
  // little, hence the 200 rounds.
  for (let count = 0; count < 200; count += 1)
    expect(kindsIn(generate({ length: 4 }))).toEqual([true, true, true, true])
  expect(generate()).toHaveLength(16)
  expect(generate({ length: 4096 })).toHaveLength(4096)
  expect(kindsIn(generate({ symbols: false, uppercase: false }))).toEqual([true, false, true, false])
  expect(generate()).not.toBe(generate())
})

test('all signs are equally likely', () => {
  const only = { lowercase: false, uppercase: false, symbols: false }
  const counts = new Map<string, number>()
  for (const sign of Array.from({ length: 10 }, () => generate({ ...only, length: 4096 })).join('')) {
    counts.set(sign, (counts.get(sign) ?? 0) + 1)
  }
  // 40,960 digits make about 4096 of each. A digit that never came would have no entry here, but
  // the other nine would then average 4551, which is 11% too many and fails as well.
  for (const count of counts.values()) expect(Math.abs(count / 4096 - 1)).toBeLessThan(0.1)
})

test.each([
  [{ length: 0 }, 'between 1 and 4096'],
  [{ length: 3 }, 'too short'],
  [{ lowercase: false, uppercase: false, numbers: false, symbols: false }, 'at least one'],
])('no password can be made with %j', (options, why) => {
  expect(() => generate(options)).toThrow(why)
})

test('code keeps its lines and gets its colours, also where a comment goes over several', async () => {
  const code = '/* one\n   two */\n\nconst a = "<b>&amp;"\n'
  expect(tokenizeLines40(code, 'javascript').map((tokens) => tokens.map(({ text }) => text).join(''))).toEqual(
    code.split('\n'),
  )
  await loadHighlighter76()
  const lines = tokenizeLines40(code, 'javascript')
  expect(lines.map((tokens) => tokens.map(({ text }) => text).join(''))).toEqual(code.split('\n'))
  // The comment's colour must last beyond the line break inside its element.
  expect(lines[1]).toEqual([{ text: '   two */', color: '#7f848e' }])
  expect(lines[3]).toContainEqual({ text: '"<b>&amp;"', color: '#98c379' })
  expect(tokenizeLines40('a', 'nobody knows it')).toEqual([[{ text: 'a', color: '#abb2bf' }]])
})

test('lines that are too wide go on in the next one', () => {
  const lines = wrapLines40(
    [
      [
        { text: 'const', color: 'a' },
        { text: 'x'.repeat(25), color: 'b' },
      ],
      [],
    ],
    (text) => text.length,
    10,
  )
  expect(lines.every((tokens) => tokens.reduce((sum, { text }) => sum + text.length, 0) <= 10)).toBe(true)
  expect(
    lines
      .flat()
      .map(({ text }) => text)
      .join(''),
  ).toBe(`const${'x'.repeat(25)}`)
  // An empty line must survive as a line without pieces, or the code below it would move up.
  expect(lines.at(-1)).toEqual([])
})
