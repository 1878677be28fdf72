/*
 * Passes TeX through parser and renderer and compares the text, or the reason for a refusal.
 * Tables cover each construct and both sides of the length and depth limits; random pieces then
 * check that whatever is accepted has matching braces.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { parseTex, renderTex, TEX_HELP } from '#operations/rules/tex'

const shown = (tex: string) => {
  const parsed = parseTex(tex)
  return parsed.ok ? renderTex(parsed.ast) : parsed.reason
}
const nested = (levels: number) => '{'.repeat(levels) + '}'.repeat(levels)

// A script without an operand shows its bare sign. In x^^2 the second sign becomes the operand of
// the first, and the 2 follows as plain text.
test.each([
  ['\\frac{a}{b}', '/(a)(b)'],
  ['\\sqrt{x}', '√(x)'],
  ['x^{10}', 'x^(10)'],
  ['x^2a_i', 'x^2a_i'],
  ['\\alpha + \\beta', 'α + β'],
  ['\\text{if}', 'text(if)'],
  ['a\\ b', 'a\\ b'],
  ['x^', 'x^'],
  ['{x^}', '(x^)'],
  ['x^\\alpha', 'x^α'],
  ['x^^2', 'x^^2'],
  ['x^😀𝑦', 'x^😀𝑦'],
  [nested(16), '('.repeat(16) + ')'.repeat(16)],
  ['x'.repeat(2000), 'x'.repeat(2000)],
])('%.40s is shown as %.40s', (tex, text) => {
  expect(shown(tex)).toBe(text)
})

// "constructor" exists on every plain object, so a lookup that followed the prototype would let it
// in. In a}{ the counts match, but the closing brace comes first.
test.each([
  ['\\over', 'unknown TeX command \\over'],
  ['x^\\over', 'unknown TeX command \\over'],
  ['\\constructor', 'unknown TeX command \\constructor'],
  [nested(17), 'TeX is nested too deeply (16 levels)'],
  ['{', 'unbalanced braces'],
  ['a}{', 'unbalanced braces'],
  ['x^}', 'unbalanced braces'],
  [' \n', 'empty TeX'],
  ['x'.repeat(2001), 'TeX is too long (2000 characters)'],
])('%.40s is refused', (tex, reason) => {
  expect(parseTex(tex)).toEqual({ ok: false, reason, help: TEX_HELP })
})

test('braces always balance in what is shown', () => {
  const piece = fc.constantFrom('{', '}', '^', '_', '\\', '\\pi', 'a', ' ')
  fc.assert(
    fc.property(fc.array(piece, { maxLength: 12 }), (pieces) => {
      const parsed = parseTex(pieces.join(''))
      if (!parsed.ok) return
      let depth = 0
      for (const character of pieces.join('')) {
        depth += character === '{' ? 1 : character === '}' ? -1 : 0
        expect(depth).toBeGreaterThanOrEqual(0)
      }
      expect(depth).toBe(0)
    }),
  )
})

test('a tree that cannot be walked shows nothing', () => {
  const loop: Parameters<typeof renderTex>[0][number] = { kind: 'group', children: [] }
  // The check narrows the type so that children can be reached. The group then contains itself,
  // and walking it runs out of stack.
  loop.kind === 'group' && loop.children.push(loop)
  expect(renderTex([loop])).toBe('')
  expect(renderTex(null as never)).toBe('')
})
