/*
 * Answers what a message asks of the feed: to show it, write it anew, change its brief, or switch
 * it off and on. The wish comes out of the understanding, passes refuseInTemporary, and goes to
 * the action of its name, which answers through say. Showing and rewriting both send their posts
 * through one helper that marks them seen and saves, and what is still unread next time depends on
 * that mark.
 */
import type { Chat, FeedPost } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { change } from '#memory/change-with-undo'
import { orderPosts104, saveBrief104 } from '#memory/feed/feed'
import { lackOfNotes, regenerateFeed104, turnFeed, writeNow } from '#memory/feed/feed-writing'
import { dayWord } from '#memory/record-list'
import { memorySays } from '#memory/says'
import { hostOf, safeHref } from '#render/links'
import { oneLine } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { refuseInTemporary } from '#understand/branches/which-record'
import type { Understanding } from '#wishes/intents'
import { saying } from '#wishes/patterns'
import { says } from '#wishes/said'

type Wish = NonNullable<Understanding['feed104']>

const mostNamed = 3

export async function tendFeed(asked: Asked): Promise<Dispatch> {
  const { chat, said, understanding } = asked
  const wish: Wish = understanding.feed104 ?? {}
  const { action } = wish
  if (!action) return say(chat, memorySays(said)('feed.ways'))
  // A refusal is itself the answer. Only where none comes back does the action run.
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
  // One save for all posts, after the last of them is marked.
  save()
  return lines.join('\n')
}

const only = saying('onlyThis')
const changes = saying('changesIt')

/** "Only gardening", "Change my Feed to gardening". All else joins what it is about: "More about gardening". */
const isInstead = (text: string) =>
  !says(text, 'more', 'too') && (only.test(text) || (changes.test(text) && !says(text, 'put')))

const actions: Record<NonNullable<Wish['action']>, Act> = {
  show(chat, _, { said }) {
    const says = memorySays(said)
    const { feed104: feed } = state
    const unread = orderPosts104(feed, Date.now()).filter(({ seen, kind }) => !seen && kind !== 'intro')
    // A feed without any posts passes this test too, since every() holds for an empty list.
    if (feed.posts.every(({ kind }) => kind === 'intro')) return say(chat, says('feed.empty'))
    const head = says('feed.head', { when: feed.lastGen && dayWord(feed.lastGen) })
    if (unread.length === 0) return say(chat, `${head}\n\n${says('feed.read')}`)
    // With five unread, three are told and two are left. With three or fewer, this is zero or
    // below and no such line is added. Only the posts told become seen, so asking again goes on
    // with the rest.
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
  brief(chat, { brief }, { said, text }) {
    const says = memorySays(said)
    if (!brief) return say(chat, says('feed.about'))
    const before = state.feed104.brief
    const isMore = before !== '' && !isInstead(text)
    // Compared line by line, whatever the capitals: "gardening" is known where one line reads
    // "Gardening". A wish of several lines equals no single line and counts as new.
    const isKnown = before.toLowerCase().split('\n').includes(brief.trim().toLowerCase())
    // From "Gardening", "more about chess" makes two lines, "only chess" leaves chess alone, and
    // gardening once more leaves the brief as it was.
    const topics = !isMore ? brief : isKnown ? before : `${before}\n${brief}`
    // Set by the work below and read by the label above it, which is a function for that reason: a
    // fixed label would be made up before anything is known.
    let isNew = false
    change(
      ['feed104'],
      () => (isNew ? `Feed: ${oneLine(state.feed104.brief)}` : ''),
      () => {
        isNew = saveBrief104(state.feed104, topics)
        state.feed104.briefAck173 = true
      },
      undefined,
      said,
    )
    // Nothing is written anew for a brief that stayed the same.
    if (!isNew) return say(chat, says('feed.same'))
    // It's written once this answer stands there: a model at home needs a minute for it.
    void regenerateFeed104()
    return say(chat, says(isMore ? 'feed.added' : 'feed.saved'))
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
