/*
 * Checks when one offer in the banner gives way to another, and when it goes away by itself.
 */
import { expect, test } from 'vitest'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { offerLostBrowser, offerRestore76 } from '#shell/restore-offer'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

test('after pairing, the chats of the other device are offered in place of those that a lost browser may have had', () => {
  openPage()
  offerLostBrowser({ chats: 1, seenAt: 1 })
  // Neither key begins with "__", so both count as chats, which gives the 2 in the text below.
  offerRestore76({ lakes: {}, trains: {} })
  const offers = Array.from(document.querySelectorAll('#restoreBanner76 p'), ({ textContent }) => textContent)
  expect(offers).toEqual(['Found 2 backed-up chat(s) on your server. Restore them onto this device?'])
})

test('chats that may be somebody else’s are no longer offered once a new one was begun', () => {
  openPage()
  freshState()
  offerLostBrowser({ chats: 1, seenAt: 1 })
  paintNow()
  expect(document.querySelector('#restoreBanner76')).not.toBeNull()
  state.chats.c = savedChat('c', ['Hello'])
  // The offer ends only if the last message of the open chat is no older than the offer, hence the
  // present time.
  state.chats.c.messages[0]!.ts = Date.now()
  state.currentChatId = 'c'
  paintNow()
  expect(document.querySelector('#restoreBanner76')).toBeNull()
})
