import { beforeEach, expect, test, vi } from 'vitest'
import { createQuoteSelection, Weakness17QuoteSelection } from '#chats/messages/quote'
import { paintNow } from '#core/shows'
import { rowOf, says, showChat } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  // The cache belongs to the module, so text from one test would otherwise still be there in the
  // next.
  Weakness17QuoteSelection.clear()
})

function select(element: Element | null): void {
  const selection = document.getSelection()!
  selection.removeAllRanges()
  if (element) selection.selectAllChildren(element)
  // Sent by hand and at the document itself, since events with another target are passed over. The
  // cache is up to date once this returns.
  document.dispatchEvent(new Event('selectionchange'))
}

const quoted = () => Weakness17QuoteSelection.getCached()?.text

test('what was selected in a message is known after the selection has gone', () => {
  const message = says('assistant', 'One **two**')
  showChat([says('user', 'Hi'), message])
  select(rowOf(message).querySelector('.text'))
  message.vote63 = 'up'
  paintNow()
  select(null)
  expect(Weakness17QuoteSelection.getCached()).toMatchObject({ text: 'One two', messageId: message.id20 })
})

test('text selected elsewhere takes the place of what was selected in a message, blanks do not', () => {
  const message = says('assistant', 'Hello')
  showChat([message])
  select(rowOf(message).querySelector('.text'))
  const blank = document.createElement('p')
  blank.textContent = '  '
  document.body.append(blank)
  // Blanks trim to nothing, so the cache is left alone before a row is even looked for. The title
  // below has text but no row, which empties it.
  select(blank)
  expect(quoted()).toBe('Hello')
  select(document.querySelector('.welcome-title'))
  expect(quoted()).toBeUndefined()
})

test('others can quote in their own way', () => {
  const message = says('assistant', 'Hello')
  showChat([message])
  const notify = vi.fn()
  const onQuote = vi.fn()
  const selection = createQuoteSelection({ notify, onQuote })
  const end = selection.bind(document)
  expect([selection.quote(), notify.mock.calls]).toEqual([
    false,
    [['action', 'Select some text in a message first, then tap Quote.']],
  ])
  select(rowOf(message).querySelector('.text'))
  expect(selection.quote()).toBe(true)
  expect(onQuote).toHaveBeenCalledWith('Hello', message.id20, expect.any(Range))
  selection.clear()
  end()
  // The listener has ended, and `getCached` doesn't look at the selection itself, so the cache
  // stays empty.
  select(rowOf(message).querySelector('.text'))
  expect(selection.getCached()).toBeNull()
  expect(() => selection.bind(null as never)).toThrow('document and a DOM root are required.')
})
