import type { Chat, FeedPost } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { orderPosts104, saveBrief104 } from '#memory/feed'
import { lackOfNotes, regenerateFeed104, turnFeed, writeNow } from '#memory/feed-writing'
import { dayWord } from '#memory/record-list'
import { memorySays } from '#memory/says'
import { hostOf, safeHref } from '#render/links'
import { oneLine } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { refuseInTemporary } from '#understand/branches/which-record'
import type { Understanding } from '#wishes/intents'

type Wish = NonNullable<Understanding['feed104']>

const mostNamed = 3

export async function tendFeed(asked: Asked): Promise<Dispatch> {
  const { chat, said, understanding } = asked
  const wish: Wish = understanding.feed104 ?? {}
  const { action } = wish
  if (!action) return say(chat, memorySays(said)('feed.ways'))
  return (await refuseInTemporary(asked, action, ['show', 'stop', 'start'])) ?? actions[action](chat, wish, asked)
}

type Act = (chat: Chat, wish: Wish, asked: Asked) => Promise<Dispatch>

/** Whole, with its source: then it has been read. */
function told(posts: readonly FeedPost[]): string {
  const lines = posts.map((post) => {
    post.seen = true
    const { title, body, page } = post
    const address = safeHref(page?.url)
    return `- **${title}** — ${oneLine(body)}${address ? ` [${hostOf(address)}](<${address}>)` : ''}`
  })
  save()
  return lines.join('\n')
}

const actions: Record<NonNullable<Wish['action']>, Act> = {
  show(chat, _, { said }) {
    const says = memorySays(said)
    const { feed104: feed } = state
    const unread = orderPosts104(feed, Date.now()).filter(({ seen, kind }) => !seen && kind !== 'intro')
    if (feed.posts.every(({ kind }) => kind === 'intro')) return say(chat, says('feed.empty'))
    const head = says('feed.head', { when: feed.lastGen && dayWord(feed.lastGen) })
    if (unread.length === 0) return say(chat, `${head}\n\n${says('feed.read')}`)
    const left = unread.length - mostNamed
    const more = left > 0 ? `\n\n${says('feed.more', { left })}` : ''
    return say(chat, `${head}\n\n${told(unread.slice(0, mostNamed))}${more}`, { ofFeed: true })
  },
  async regenerate(chat, _, { said, generation }) {
    const says = memorySays(said)
    const posts = await writeNow(generation.controller.signal)
    if (posts.length > 0)
      return say(chat, `${says('feed.written', { count: posts.length })}\n\n${told(posts)}`, { ofFeed: true })
    return say(chat, says(lackOfNotes() === 'material' ? 'feed.about' : 'feed.failed'))
  },
  brief(chat, { brief }, { said }) {
    const says = memorySays(said)
    if (!brief) return say(chat, says('feed.about'))
    if (!saveBrief104(state.feed104, brief)) return say(chat, says('feed.same'))
    state.feed104.briefAck173 = true
    save()
    // It's written once this answer stands there: a model at home needs a minute for it.
    void regenerateFeed104()
    return say(chat, says('feed.saved'))
  },
  stop(chat, _, { said }) {
    turnFeed(false)
    return say(chat, memorySays(said)('feed.off'))
  },
  start(chat, _, { said }) {
    turnFeed(true)
    return say(chat, memorySays(said)('feed.on'))
  },
}
