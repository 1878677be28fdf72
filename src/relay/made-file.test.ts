/*
 * Checks that a made file is looked for on the first live node, unless its origin is already one
 * of the known bases.
 */
import { expect, test } from 'vitest'
import { madeFileHere } from '#relay/made-file'
import { state } from '#relay/nodes'

/**
 * Sixteen digits twice give the 32 that the pattern asks for.
 */
const name = `${'0123456789abcdef'.repeat(2)}.png`

test.each([
  [`http://localhost:8080/relay/gen-media/${name}`, `http://192.168.1.5:8080/relay/gen-media/${name}`],
  [`http://192.168.1.5:8080/relay/gen-media/${name}`, `http://192.168.1.5:8080/relay/gen-media/${name}`],
  ['https://other.example/gen-media/picture.png', 'https://other.example/gen-media/picture.png'],
  ['', ''],
])('what was made at "%s" is found at "%s" by a phone', (address, here) => {
  state.live = ['http://192.168.1.5:8080/relay']
  expect(madeFileHere(address)).toBe(here)
})
