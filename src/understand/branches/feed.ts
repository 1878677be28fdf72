import type { Chat, FeedPost } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { orderPosts104, saveBrief104 } from '#memory/feed'
import { lackOfNotes, regenerateFeed104, turnFeed, writeNow } from '#memory/feed-writing'
import { dayWord } from '#memory/record-list'
import { hostOf, safeHref } from '#render/links'
import { oneLine } from '#rules/text'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { refuseInTemporary } from '#understand/branches/records'
import { everydayRepliesTo } from '#understand/everyday-replies'
import { phrase } from '#understand/phrases'
import type { Understanding } from '#wishes/intents'

type Wish = NonNullable<Understanding['feed104']>

const mostNamed = 3

export async function tendFeed(asked: Asked): Promise<Dispatch> {
  const { chat, said, understanding } = asked
  const wish: Wish = understanding.feed104 ?? {}
  const { action } = wish
  if (!action) {
    const ways = 'For the Feed I can show it, write new notes, change what it covers, or stop it — which one?'
    return say(chat, phrase(said, ways))
  }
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
    const own = everydayRepliesTo(said)
    const { feed104: feed } = state
    const unread = orderPosts104(feed, Date.now()).filter(({ seen, kind }) => !seen && kind !== 'intro')
    if (feed.posts.every(({ kind }) => kind === 'intro')) {
      return say(
        chat,
        own?.feedEmpty ??
          'Your Feed is empty — open Feed and press "Write new notes", or tell me what it should cover.',
      )
    }
    const head = own?.feed ?? `Your Feed${feed.lastGen ? ` — last written ${dayWord(feed.lastGen)}` : ''}:`
    if (unread.length === 0)
      return say(chat, `${head}\n\n${own?.feedRead ?? 'Nothing new — everything in it has been read.'}`)
    const left = unread.length - mostNamed
    const more = left > 0 ? (own ? `\n\n+ ${left} (Feed)` : `\n\n${left} more under Feed.`) : ''
    return say(chat, `${head}\n\n${told(unread.slice(0, mostNamed))}${more}`, { ofFeed: true })
  },
  async regenerate(chat, _, { said, generation }) {
    const own = everydayRepliesTo(said)
    const posts = await writeNow(generation.controller.signal)
    if (posts.length > 0) {
      const count = `${posts.length} new ${posts.length === 1 ? 'note' : 'notes'}`
      if (own) return say(chat, `${own.feed}\n\n${told(posts)}`, { ofFeed: true })
      return say(chat, `Wrote ${count}, which you also find under Feed:\n\n${told(posts)}`, { ofFeed: true })
    }
    if (lackOfNotes() === 'material')
      return say(chat, own?.feedAbout ?? 'What should the Feed cover? Tell me in a sentence or two.')
    return say(chat, own?.feedFailed ?? 'No new notes could be written just now — try again in a moment.')
  },
  brief(chat, { brief }, { said }) {
    const own = everydayRepliesTo(said)
    if (!brief) return say(chat, own?.feedAbout ?? 'What should the Feed cover? Tell me in a sentence or two.')
    if (!saveBrief104(state.feed104, brief))
      return say(chat, own?.feedSaved ?? 'That brief is already saved — nothing changed.')
    state.feed104.briefAck173 = true
    save()
    // It's written once this answer stands there: a model at home needs a minute for it.
    void regenerateFeed104()
    return say(
      chat,
      own?.feedSaved ?? 'Saved — the Feed will cover that from now on. New notes come as soon as your model has time.',
    )
  },
  stop(chat, _, { said }) {
    turnFeed(false)
    return say(
      chat,
      everydayRepliesTo(said)?.feedOff ??
        'Stopped: the Feed writes nothing and suggests nothing any more. Say "turn on the Feed" if you want it back.',
    )
  },
  start(chat, _, { said }) {
    turnFeed(true)
    return say(
      chat,
      everydayRepliesTo(said)?.feedOn ?? 'The Feed is on again. What it should cover, you can tell me here.',
    )
  },
}
