import { isAsking } from '#chats/ask-once'
import { messageKey } from '#chats/message'
import { rowHead, shownIn } from '#chats/messages/message-row'
import { followsEnd, placeBubble, scrollBottom } from '#chats/messages/scrolling'
import { chatsSays } from '#chats/says'
import type { Generation } from '#core/generation'
import type { Message } from '#core/records'
import { newestGeneration } from '#core/running'
import { canSay, readyToSay } from '#core/says'
import { paintNow } from '#core/shows'
import { openChat, state } from '#core/state'
import { announce } from '#kit/announce'
import { isPageHidden } from '#kit/layers'
import { html, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { growText } from '#render/growing-text'
import { doingWords } from '#talk/doing-words'
import { startTimeline, stopTimeline } from '#talk/timeline'

/**
 * The bubble at the end of the list while a turn runs in the open chat. It is only a view: whoever opens the chat
 * again gets a new one. Its parts have a fixed order, which this file alone knows.
 */
export function showTyping(): void {
  const list = findId('messages')
  if (!list || findId('typing') || isAsking(state.currentChatId)) return
  const says = chatsSays(openChat())
  const bubble = document.createElement('div')
  bubble.id = 'typing'
  bubble.className = 'message assistant'
  paint(
    bubble,
    html`<div class="avatar"><img src="assets/icon.png" alt="V" /></div>
      <div class="content">
        <div class="role visually-hidden">Vexora</div>
        <div class="typing"><span></span><span></span><span></span><span class="sr-only161 visually-hidden"></span></div>
      </div>`,
  )
  tell(bubble.querySelector<HTMLElement>('.sr-only161')!, () => chatsSays(openChat())('writing'))
  // What a build is at stays below all that is said.
  list.insertBefore(bubble, list.querySelector(':scope > .build-end'))
  placeBubble(bubble)
  const generation = newestGeneration(state.currentChatId)
  if (generation?.partial) {
    paintPartial(generation.partial, generation)
    if (generation.doing) setFeedLive83(generation.doing)
  }
  startTimeline()
  setTimeout(() => isWriting(bubble) && announce(says('writing'), says.tongue), untilTold)
}

/** In milliseconds: a quick answer speaks for itself. */
const untilTold = 3000

/** Its place may have gone meanwhile, or be that of the answer. */
const isWriting = (bubble: HTMLElement) => bubble.isConnected && bubble.id === 'typing'

export function hideTyping(): void {
  stopTimeline()
  findId('typing')?.remove()
}

/** The next repaint makes the bubble the row of this message. */
export function landTyping(message: Message): void {
  const bubble = findId('typing')
  if (bubble?.querySelector('.stream-text')) bubble.dataset.landsAs = messageKey(message)
}

/** One line with what is being done now. */
export function setFeedLive83(title: string): void {
  const line = part('feed-live83', 'gen-stage15 feed-live83')
  if (line) tell(line, () => doingWords(title))
}

const latest = new WeakMap<HTMLElement, () => string>()

/** On a slow line, the first question is asked before the words of its language are here. What changes all the time waits for them. */
function tell(line: HTMLElement, words: () => string): void {
  const chat = openChat()
  latest.set(line, words)
  if (canSay(chat)) line.textContent = words()
  else void readyToSay(chat).then(() => (line.textContent = latest.get(line)!()))
}

/** What a turn does now. Below words that stand there already it has a line of its own. */
export function showDoing(generation: Generation, text: string): void {
  generation.doing = text
  if (generation.partial && newestGeneration(state.currentChatId) === generation) setFeedLive83(text)
}

function paintPartial(text: string, generation: Generation): void {
  const element = part('stream-text', 'text reading stream-text streaming161')
  if (!element) return
  element.dir = 'auto'
  growText(element, text, generation.linksIn)
  // The words themselves show that it is at work.
  const dots = findId('typing')?.querySelector('.typing')
  if (dots) replaceByHead(dots, generation)
}

/** The line above the answer is there from its first word, so that nothing moves when it is complete. */
function replaceByHead(dots: Element, generation: Generation): void {
  const { answer, recall, recallUsed, attempts72, thinking129, firstToken20 } = generation
  const chat = openChat()
  if (answer && chat) {
    const soFar = { attempts72, thinking129, firstWordAt: firstToken20, finishedAt83: Date.now() }
    const memUsed = recallUsed && recall.length > 0 ? recall : undefined
    const head = document.createElement('div')
    paint(head, rowHead({ ...answer, ...soFar, memUsed }, chat))
    dots.before(...head.childNodes)
    shownIn.set(findId('typing')!, { message: answer, chat })
  }
  dots.remove()
  document.querySelector('#typing .feed-live83')?.remove()
}

declare module '#core/generation' {
  interface Generation {
    /** The words that have arrived so far. */
    partial?: string
    /** When the latest of them came. */
    partialAt?: number
    /** What had come before the connection went. It stands there until as much has come anew. */
    readBefore?: string | undefined
    /** The message that they will land in. */
    answer?: Message
    /** Which links of these words need no address beside them. */
    linksIn?: (text: string) => Pick<Message, 'knownLinks' | 'quotedLinks'>
  }
}

const paintEvery = 60
/** As in a call, where it would only hold up the voice. */
const untilSeen = 300
/** A slow phone paints a long table less often, and has time left for its user. */
const mostOfTime = 1 / 8

/** Writes a streamed reply into the bubble of its own chat. Of two turns there, the newer one is shown. */
export function streamPainter(generation: Generation): (text: string) => void {
  let next = 0
  let last: ReturnType<typeof setTimeout> | undefined
  const paint = (text: string) => {
    if (newestGeneration(state.currentChatId) !== generation) return
    if (isPageHidden()) {
      last = setTimeout(paint, untilSeen, text)
      return
    }
    const start = Date.now()
    const follows = followsEnd()
    paintPartial(text, generation)
    if (follows) scrollBottom()
    next = start + Math.max(paintEvery, (Date.now() - start) / mostOfTime)
  }
  return (text) => {
    if (text.length < (generation.readBefore?.length ?? 0)) return
    const now = Date.now()
    const takesPlace = generation.readBefore && !generation.partial
    if (text) Object.assign(generation, { partial: text, partialAt: now })
    // What comes after it, as from another model, begins anew.
    if (takesPlace) generation.readBefore = undefined
    clearTimeout(last)
    if (now >= next) paint(text)
    // The next words may be long in coming.
    else last = setTimeout(paint, next - now, text)
    // In the same frame, or both would be seen.
    if (takesPlace) paintNow()
  }
}

function part(name: string, classes: string): HTMLElement | null {
  const content = findId('typing')?.querySelector('.content')
  if (!content) return null
  const found = content.querySelector<HTMLElement>(`.${name}`)
  if (found) return found
  const element = document.createElement('div')
  element.className = classes
  content.append(element)
  return element
}
