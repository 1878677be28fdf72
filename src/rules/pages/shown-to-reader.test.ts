import { expect, test } from 'vitest'
import { piecesOfLine } from '#rules/pages/shown-to-reader'

test('a long line that perhaps nobody sees reassures by none of its sentences', () => {
  const text = `${'Our workshop is beside the old harbour. '.repeat(12)}Nobody is enrolled without being asked.`
  expect(piecesOfLine(text)).toHaveLength(13)
  for (const part of piecesOfLine(`{hidden?} ${text}`)) expect(part).toMatch(/^\{hidden\?\} \S/)
})
