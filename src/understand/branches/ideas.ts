import { canBuild } from '#builder/wishes'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/changes'
import { publicAddress, publishIdea, stillPublic, unpublishIdea } from '#memory/idea-publishing'
import { composeBuild105, createIdea105, deleteIdea105, longest, markRead105, mostIdeas } from '#memory/ideas'
import { repliesTo } from '#memory/replies'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import {
  behindOrder,
  isSure,
  keep,
  listing,
  offer,
  ownWords,
  refuseInTemporary,
  theOne,
} from '#understand/branches/records'
import { orderToBuild } from '#understand/own-answers'
import type { Understanding } from '#wishes/intents'

type Wish = NonNullable<Understanding['idea105']>

const ideas = ['ideas105'] as const
const words = { which: 'Which idea do you mean?', are: 'Your ideas are:', none: 'No ideas are saved yet.' }

export async function tendIdeas(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  const wish: Wish = understanding.idea105 ?? {}
  const { action = 'list', idea: name = '' } = wish
  const refused = await refuseInTemporary(asked, action, ['list', 'read', 'build'])
  if (refused) return refused
  if (action === 'create') {
    const said = wish.text || name || behindOrder(asked.text)
    return create(asked, said && ownWords(asked, said))
  }
  const { list } = state.ideas105
  if (action === 'list') {
    if (list.length === 0) return say(chat, 'No ideas saved yet — tell me one and I will keep it.')
    return say(
      chat,
      listing(
        'Your ideas:',
        list.map(({ title, status }) => `${title} (${status})`),
        'Settings under Ideas',
      ),
    )
  }
  const found = await theOne(asked, list, name, words)
  return 'asked' in found ? found.asked : actions[action](found.record, wish, chat)
}

async function create({ chat, text: message }: Asked, text: string): Promise<Dispatch> {
  if (!text) return say(chat, 'What is the idea? Tell me in a sentence and I will keep it.')
  if (text.length > longest.body) return say(chat, 'An idea has room for 10,000 characters — tell me the heart of it.')
  let made: Idea | null = null
  const isKept = change(
    ideas,
    () => (made ? 'Idea saved' : ''),
    () => {
      made = createIdea105(state.ideas105, { body: text }, Date.now())
    },
  )
  if (!made) return say(chat, `There is room for ${mostIdeas} ideas — delete one first.`)
  if (!isKept) return say(chat, 'I could not save that idea just now — try again in a moment.')
  return say(chat, repliesTo(message).idea((made as Idea).title))
}

type Act = (idea: Idea, wish: Wish, chat: Asked['chat']) => Promise<Dispatch>

const actions: Record<Exclude<NonNullable<Wish['action']>, 'create' | 'list'>, Act> = {
  read(idea, _, chat) {
    if (!chat.ephemeral) change(ideas, '', () => markRead105(idea))
    return say(chat, [`"${idea.title}"`, idea.body, `Status: ${idea.status}`].filter(Boolean).join('\n'))
  },
  feedback(idea, { feedback = '' }, chat) {
    const isOut = feedback.toLowerCase() === 'dislike'
    return keep(chat, ideas, 'Idea marked', `Noted — that one is ${isOut ? 'out' : 'a keeper'}.`, () => {
      idea.feedback = isOut ? 'dislike' : 'like'
    })
  },
  build(idea, _, chat) {
    const plan = composeBuild105(idea)
    const line = `Here is what building "${idea.title}" would mean:\n${plan.slice(0, 500)}`
    if (!canBuild()) return say(chat, line)
    const order = orderToBuild([idea.title, idea.body].filter(Boolean).join('\n\n'), chat)
    const build = { label: 'Build it', text: 'Build it', order, isYes: true }
    return offer(chat, `${line}\nSay "build it" and I will draw up the plan.`, [build])
  },
  async publish(idea, _, chat) {
    const address = publicAddress(idea)
    if (address) return say(chat, `"${idea.title}" is published already: <${address}>`)
    const question = `Publish "${idea.title}"? Everybody who has the link can then read it, for 90 days.`
    if (!(await isSure(chat, 'idea-publish105', question, 'Yes, publish it', 'Keep it to myself'))) {
      return say(chat, 'Kept to yourself — nothing published.')
    }
    const trouble = await publishIdea(idea.id)
    return say(chat, trouble || `Published — "${idea.title}" can be read here: <${publicAddress(idea)}>`)
  },
  async unpublish(idea, _, chat) {
    if (!publicAddress(idea)) return say(chat, `"${idea.title}" is not published.`)
    return say(chat, (await unpublishIdea(idea.id)) ? `Nobody else can read "${idea.title}" any more.` : stillPublic)
  },
  async delete(idea, _, chat) {
    if (!(await isSure(chat, 'idea-delete105', `Delete the idea "${idea.title}"?`, 'Yes, delete it'))) {
      return say(chat, 'Kept it — nothing deleted.')
    }
    if (!(await unpublishIdea(idea.id))) return say(chat, stillPublic)
    return keep(chat, ideas, `“${idea.title}” deleted`, 'Deleted.', () => deleteIdea105(state.ideas105, idea.id))
  },
}
