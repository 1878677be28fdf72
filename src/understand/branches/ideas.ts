/*
 * Carries out what a message asks of the user's ideas, from noting one down to publishing,
 * building or deleting it. Creating and listing come first and need no idea to be found; the other
 * actions get the one that theOne picks. Changes to the notes run inside change or keep, which are
 * told that the ideas are what changes. The public page is handled apart from that, and comes off
 * before its idea is deleted.
 */
import { canBuild } from '#builder/wishes'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { change } from '#memory/change-with-undo'
import { publicAddress, publishIdea, stillPublic, unpublishIdea } from '#memory/goals/idea-publishing'
import {
  composeBuild105,
  createIdea105,
  deleteIdea105,
  longest,
  markRead105,
  mostIdeas,
  writeIdea,
} from '#memory/goals/ideas'
import { memorySays } from '#memory/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import {
  behindOrder,
  isSure,
  keep,
  listAll,
  offer,
  ownWords,
  refuseInTemporary,
  theOne,
  writtenFirst,
} from '#understand/branches/which-record'
import { askFor } from '#understand/lacks'
import { orderToBuild } from '#understand/own-answers'
import { type Told, toldBefore } from '#understand/told-before'
import type { Understanding } from '#wishes/intents'
import { isYetToWrite } from '#wishes/pointing'

type Wish = NonNullable<Understanding['idea105']>

const ideas = ['ideas105'] as const

export async function tendIdeas(asked: Asked): Promise<Dispatch> {
  const { said: spoken, understanding } = asked
  const wish: Wish = understanding.idea105 ?? {}
  const { action = 'list', idea: name = '' } = wish
  // Building counts among the actions named here beside listing and reading, as it writes nothing
  // into the ideas.
  const refused = await refuseInTemporary(asked, action, ['list', 'read', 'build'])
  if (refused) return refused
  if (action === 'create') {
    // The wish's text comes first, then its name, and last whatever stands behind the order in the
    // message.
    const said = wish.text || name || behindOrder(asked.text)
    const before = await toldBefore(asked, said)
    // Words that point to something yet to be written are no idea in themselves. If nothing stands
    // behind the order either, the understanding goes on to writtenFirst with "this" as its text,
    // and nothing is kept now.
    if (!before && isYetToWrite(said) && !behindOrder(asked.text))
      return writtenFirst({ ...understanding, idea105: { ...wish, text: 'this' } })
    // An empty text goes through as it is, and is asked for in create.
    return create(asked, before ?? { title: '', text: said && ownWords(asked, said) })
  }
  const { list } = state.ideas105
  if (action === 'list') {
    const says = memorySays(spoken)
    return listAll(
      asked,
      'idea',
      list.map(({ title, status }) => says('ideaLine', { title, status })),
    )
  }
  const found = await theOne(asked, list, name, 'idea')
  return 'asked' in found ? found.asked : actions[action](found.record, wish, asked)
}

async function create(asked: Asked, { title, text }: Pick<Told, 'title' | 'text'>): Promise<Dispatch> {
  const { chat, said } = asked
  const says = memorySays(said)
  if (!text) return askFor(asked, says('whatText', { kind: 'idea' }), 'idea105.text')
  // Checked before anything is changed, so that a text that is too long gets an answer of its own
  // and isn't taken for a full list.
  if (text.length > longest.body) return say(chat, says('ideaTooLong'))
  let made: Idea | null = null
  const isKept = change(
    ideas,
    () => (made ? says('saved', { kind: 'idea', title: made.title }) : ''),
    () => {
      made = createIdea105(state.ideas105, { title, body: text }, Date.now())
    },
    undefined,
    said,
  )
  // Nothing was made, which is told as too many ideas. This is asked before whether the change was
  // kept, so that a full list isn't reported as a failure to save.
  if (!made) return say(chat, says('tooManyIdeas', { count: mostIdeas }))
  if (!isKept) return say(chat, says('notSaved', { kind: 'idea' }))
  // TypeScript doesn't follow the assignment inside the callback and still takes the variable for
  // null here, hence the cast.
  return say(chat, says('idea', { title: (made as Idea).title }))
}

type Act = (idea: Idea, wish: Wish, asked: Asked) => Promise<Dispatch>

/**
 * Every action besides creating and listing must have its entry: the type won't compile without
 * it, and tendIdeas calls what it finds here unchecked.
 */
const actions: Record<Exclude<NonNullable<Wish['action']>, 'create' | 'list'>, Act> = {
  read(idea, _, { chat, said }) {
    // Reading leaves a mark on the idea, but not from a temporary chat.
    if (!isTemporary(chat)) change(ideas, '', () => markRead105(idea))
    // Taken after the marking, so the status told is the one the idea has by then.
    const { title, body, status } = idea
    return say(chat, memorySays(said)('ideaText', { title, body, status }))
  },
  // The new name arrives in the wish's text, the same field that holds the new body for an update.
  // Spaces alone count as no name.
  rename(idea, { text = '' }, asked) {
    const says = memorySays(asked.said)
    const before = idea.title
    if (!text.trim()) return askFor(asked, says('newName', { title: before }), 'idea105.text')
    return keep(
      asked,
      ideas,
      says('ideaChanged', { how: 'changed', title: before }),
      says('renamed', { before, now: text }),
      () => writeIdea(idea, { title: text, body: idea.body }),
    )
  },
  update(idea, { text = '' }, asked) {
    const says = memorySays(asked.said)
    const { title } = idea
    if (!text.trim()) return askFor(asked, says('whatText', { kind: 'idea' }), 'idea105.text')
    if (text.length > longest.body) return say(asked.chat, says('ideaTooLong'))
    // The title stays and the body is replaced as a whole; nothing is added to the old one.
    return keep(asked, ideas, says('ideaChanged', { how: 'changed', title }), says('described', { title }), () =>
      writeIdea(idea, { title, body: text }),
    )
  },
  feedback(idea, { feedback = '' }, asked) {
    const says = memorySays(asked.said)
    const { title } = idea
    // Only "dislike", in any capitals, marks an idea as out. Everything else, an empty feedback
    // included, counts as a like.
    const isOut = feedback.toLowerCase() === 'dislike'
    return keep(asked, ideas, says('ideaChanged', { how: '', title }), says('ideaMarked', { title, isOut }), () => {
      idea.feedback = isOut ? 'dislike' : 'like'
    })
  },
  build(idea, _, { chat, said }) {
    const says = memorySays(said)
    // Cut to 500 characters for the answer alone. The order below carries the whole title and
    // body.
    const line = says('ideaPlan', { title: idea.title, plan: composeBuild105(idea).slice(0, 500) })
    // Where building isn't possible, the plan is still told, but no button is offered with it.
    if (!canBuild()) return say(chat, line)
    const order = orderToBuild([idea.title, idea.body].filter(Boolean).join('\n\n'), chat)
    const build = { label: says('buildIt'), text: says('buildIt'), order, isYes: true }
    return offer(chat, `${line}\n${says('sayBuild')}`, [build])
  },
  async publish(idea, _, { chat, said }) {
    const says = memorySays(said)
    const { title } = idea
    // A function, because the address is needed at two moments: before publishing, to see that
    // there is one already, and after it, when it has just come to be.
    const address = () => `<${publicAddress(idea)}>`
    if (publicAddress(idea)) return say(chat, says('isPublic', { title, address: address() }))
    const isWanted = await isSure(
      chat,
      'idea-publish105',
      says('publish', { title }),
      says('yesPublish'),
      says('keepPrivate'),
    )
    if (!isWanted) return say(chat, says('keptPrivate'))
    const trouble = await publishIdea(idea.id)
    // What publishIdea gives back is the trouble it had, so an empty result means that it worked.
    return say(chat, trouble ? says.retell('sharing', trouble) : says('published', { title, address: address() }))
  },
  async unpublish(idea, _, { chat, said }) {
    const says = memorySays(said)
    const { title } = idea
    if (!publicAddress(idea)) return say(chat, says('notPublic', { title }))
    const isGone = await unpublishIdea(idea.id)
    return say(chat, isGone ? says('isPrivate', { title }) : says.retell('sharing', stillPublic))
  },
  async delete(idea, _, asked) {
    const { chat, said } = asked
    const says = memorySays(said)
    const about = { kind: 'idea', title: idea.title }
    if (!(await isSure(chat, 'idea-delete105', says('delete', about), says('yesDelete'), says('keepIt'))))
      return say(chat, says('isKept', about))
    // The page goes first. If it can't be taken down, the idea is kept, since its id is what the
    // page is taken down by. This runs for private ideas too, so unpublishIdea has to answer true
    // for those, or they could not be deleted.
    if (!(await unpublishIdea(idea.id))) return say(chat, says.retell('sharing', stillPublic))
    return keep(asked, ideas, says('deleted', about), says('isDeleted', about), () =>
      deleteIdea105(state.ideas105, idea.id),
    )
  },
}
