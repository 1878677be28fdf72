import { expect, test } from 'vitest'
import { offerLostBrowser, offerRestore76 } from '#shell/restore-offer'
import { openPage } from '../../tests/support/page'

test('after pairing, the chats of the other device are offered in place of those that a lost browser may have had', () => {
  openPage()
  offerLostBrowser({ chats: 1, seenAt: 1 })
  offerRestore76({ lakes: {}, trains: {} })
  const offers = Array.from(document.querySelectorAll('#restoreBanner76 p'), ({ textContent }) => textContent)
  expect(offers).toEqual(['Found 2 backed-up chat(s) on your server. Restore them onto this device?'])
})
