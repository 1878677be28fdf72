import { canBuild } from '#builder/wishes'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { change } from '#memory/changes'
import { publicAddress, publishIdea, stillPublic, unpublishIdea } from '#memory/idea-publishing'
import { composeBuild105, createIdea105, deleteIdea105, longest, markRead105, mostIdeas } from '#memory/ideas'
import { recordRepliesTo, sentence } from '#memory/record-replies'
import { memorySays } from '#memory/says'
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
import { phrase } from '#understand/phrases'
import type { Understanding } from '#wishes/intents'

type Wish = NonNullable<Understanding['idea105']>

const ideas = ['ideas105'] as const
const words = { which: 'Which idea do you mean?', are: 'Your ideas are:', none: 'No ideas are saved yet.' }

export async function tendIdeas(asked: Asked): Promise<Dispatch> {
  const { chat, said: spoken, understanding } = asked
  const own = recordRepliesTo(spoken)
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
    if (list.length === 0) return say(chat, own?.none ?? 'No ideas saved yet — tell me one and I will keep it.')
    return say(
      chat,
      listing(
        own?.are ?? 'Your ideas:',
        list.map(({ title, status }) => (own ? title : `${title} (${status})`)),
        own?.more ?? 'Settings under Ideas',
      ),
    )
  }
  const found = await theOne(asked, list, name, words)
  return 'asked' in found ? found.asked : actions[action](found.record, wish, asked)
}

async function create({ chat, said }: Asked, text: string): Promise<Dispatch> {
  const own = recordRepliesTo(said)
  if (!text) return say(chat, own?.whatText ?? 'What is the idea? Tell me in a sentence and I will keep it.')
  if (text.length > longest.body)
    return say(chat, phrase(said, 'An idea has room for 10,000 characters — tell me the heart of it.'))
  let made: Idea | null = null
  const isKept = change(
    ideas,
    () => (made ? (own?.saved(made.title) ?? 'Idea saved') : ''),
    () => {
      made = createIdea105(state.ideas105, { body: text }, Date.now())
    },
    undefined,
    said,
  )
  if (!made) return say(chat, phrase(said, `There is room for ${mostIdeas} ideas — delete one first.`))
  if (!isKept) return say(chat, own?.notSaved ?? 'I could not save that idea just now — try again in a moment.')
  return say(chat, memorySays(said)('idea', { title: (made as Idea).title }))
}

type Act = (idea: Idea, wish: Wish, asked: Asked) => Promise<Dispatch>

const actions: Record<Exclude<NonNullable<Wish['action']>, 'create' | 'list'>, Act> = {
  read(idea, _, { chat, said }) {
    if (!isTemporary(chat)) change(ideas, '', () => markRead105(idea))
    return say(
      chat,
      [`"${idea.title}"`, idea.body, !recordRepliesTo(said) && `Status: ${idea.status}`].filter(Boolean).join('\n'),
    )
  },
  feedback(idea, { feedback = '' }, asked) {
    const changed = recordRepliesTo(asked.said)?.changed(idea.title)
    const isOut = feedback.toLowerCase() === 'dislike'
    const line = changed ? sentence(changed) : `Noted — that one is ${isOut ? 'out' : 'a keeper'}.`
    return keep(asked, ideas, changed ?? 'Idea marked', line, () => {
      idea.feedback = isOut ? 'dislike' : 'like'
    })
  },
  build(idea, _, { chat }) {
    const plan = composeBuild105(idea)
    const line = `Here is what building "${idea.title}" would mean:\n${plan.slice(0, 500)}`
    if (!canBuild()) return say(chat, line)
    const order = orderToBuild([idea.title, idea.body].filter(Boolean).join('\n\n'), chat)
    const build = { label: 'Build it', text: 'Build it', order, isYes: true }
    return offer(chat, `${line}\nSay "build it" and I will draw up the plan.`, [build])
  },
  async publish(idea, _, { chat, said }) {
    const address = publicAddress(idea)
    if (address) return say(chat, phrase(said, `"${idea.title}" is published already: <${address}>`))
    const question = phrase(said, `Publish "${idea.title}"? Everybody who has the link can then read it, for 90 days.`)
    if (
      !(await isSure(
        chat,
        'idea-publish105',
        question,
        phrase(said, 'Yes, publish it'),
        phrase(said, 'Keep it to myself'),
      ))
    ) {
      return say(chat, phrase(said, 'Kept to yourself — nothing published.'))
    }
    const trouble = await publishIdea(idea.id)
    return say(chat, phrase(said, trouble || `Published — "${idea.title}" can be read here: <${publicAddress(idea)}>`))
  },
  async unpublish(idea, _, { chat, said }) {
    if (!publicAddress(idea)) return say(chat, phrase(said, `"${idea.title}" is not published.`))
    const isGone = await unpublishIdea(idea.id)
    return say(chat, phrase(said, isGone ? `Nobody else can read "${idea.title}" any more.` : stillPublic))
  },
  async delete(idea, _, asked) {
    const { chat, said } = asked
    const own = recordRepliesTo(said)
    const says = memorySays(said)
    const question = own?.delete(idea.title) ?? `Delete the idea "${idea.title}"?`
    if (!(await isSure(chat, 'idea-delete105', question, own?.yesDelete ?? 'Yes, delete it', says('keepIt')))) {
      return say(chat, own ? says('kept') : 'Kept it — nothing deleted.')
    }
    if (!(await unpublishIdea(idea.id))) return say(chat, phrase(said, stillPublic))
    const gone = own?.deleted(idea.title)
    return keep(asked, ideas, gone ?? `“${idea.title}” deleted`, gone ? sentence(gone) : 'Deleted.', () =>
      deleteIdea105(state.ideas105, idea.id),
    )
  },
}
