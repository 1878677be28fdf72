/*
 * Checks with a made-up page and session that `take` tries again while the page is open, and
 * passes the error on once it is closed.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openPictures } from './pictures'

test('a picture that is wanted between two pages shows the second one, and there is none of a closed page', async () => {
  const refusals = ['Not attached to an active page', 'Unable to capture screenshot']
  let isClosed = false
  const session = {
    async send() {
      // Each refusal is used up by one call, so the third try gets the picture.
      const refusal = refusals.shift()
      if (refusal) throw new Error(refusal)
      return { data: 'AA' }
    },
    detach: async () => undefined,
  }
  const page = {
    context: () => ({ newCDPSession: async () => session }),
    viewportSize: () => ({ width: 8, height: 9 }),
    isClosed: () => isClosed,
  }
  const pictures = openPictures()
  pictures.show(page as unknown as Page)
  expect(await pictures.take()).toEqual({ image: 'data:image/jpeg;base64,AA', w: 8, h: 9 })
  isClosed = true
  refusals.push('Target closed')
  await expect(pictures.take()).rejects.toThrow('closed')
})
