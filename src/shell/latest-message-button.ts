import { keepInView, pinBottomSettled } from '#chats/messages/scrolling'
import { openChat } from '#core/state'
import { byId } from '#kit/page'

const farFromEnd = 300

/** The round button that leads down to the latest message. */
export function wireScrollDown(): void {
  const view = byId('chatContainer')
  const button = byId('scrollDownBtn')
  const follow = () => {
    const left = view.scrollHeight - view.scrollTop - view.clientHeight
    button.classList.toggle('show', left > farFromEnd && Boolean(openChat()?.messages.length))
  }
  view.addEventListener('scroll', follow, { passive: true })
  // An answer also grows out of a view that stands still.
  if (typeof ResizeObserver !== 'undefined') new ResizeObserver(follow).observe(byId('messages'))
  // An answer may be growing there, faster than a slow movement gets to its end.
  button.addEventListener('click', () => {
    keepInView(undefined)
    pinBottomSettled()
  })
}
