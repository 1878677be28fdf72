import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openPictures } from './pictures'

test('a picture that is wanted between two pages shows the second one', async () => {
  const refusals = [
    'Protocol error (Page.captureScreenshot): Not attached to an active page',
    'Protocol error (Page.captureScreenshot): Unable to capture',
  ]
  const session = {
    async send() {
      const refusal = refusals.shift()
      if (refusal) throw new Error(refusal)
      return { data: 'AA' }
    },
    detach: async () => undefined,
  }
  const page = {
    context: () => ({ newCDPSession: async () => session }),
    viewportSize: () => ({ width: 8, height: 9 }),
  }
  const pictures = openPictures()
  pictures.show(page as unknown as Page)
  await expect(pictures.take()).rejects.toThrow('Unable')
  refusals.push('Not attached to an active page', 'Not attached to an active page')
  expect(await pictures.take()).toEqual({ image: 'data:image/jpeg;base64,AA', w: 8, h: 9 })
})
