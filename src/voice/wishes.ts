/*
 * Describes the wishes to have something read aloud, silenced, spoken in another voice, written
 * out or made into a podcast, and turns them into orders. The entries of `wishes` join hints for
 * when a wish applies with functions that take the values a model has filled in under the keys of
 * `told` and `more`. For podcasts, `settles` shortens the way to one word, `actionOf` maps it to
 * an action and `seriesSaid` finds the series in the shared `state`. `silence` acts at once, while
 * the others return an order that isn't carried out here.
 */
import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { findMeant, unmetAmong } from '#memory/find-record'
import { escapePattern } from '#rules/phrases'
import { ttsStop20 } from '#voice/read-aloud/reading'
import { voiceSays } from '#voice/says'
import { saysOnly } from '#wishes/answers'
import { folded, says } from '#wishes/said'
import type { Order, Wish } from '#wishes/wish'

const hasAnswer = (chat?: Chat) => chat?.messages.some(({ role, content }) => role === 'assistant' && content.trim())

/** By what a file says of itself. */
export const isRecording = ({ name = '', type = '' }: { name?: string; type?: string | undefined }): boolean =>
  type.startsWith('audio/') || /.\.(?:mp3|m4a|wav|ogg|opus|webm|aac|flac)$/i.test(name)

/** "Read this document aloud", "Lies mir das Dokument vor" */
export const namesFile = (text: string): boolean => text.split(/\s+/).some((word) => says(word, 'stored', 'office'))

/**
 * A clause that names a file may mean one from any earlier message, while “Read it to me” reaches
 * only a file on the last one.
 */
const holdsFiles = ({ messages }: Chat, clause: string) =>
  (namesFile(clause) ? messages : messages.slice(-1)).some(({ files = [] }) => files.length > 0)

const holdsRecording = (messages: Chat['messages']) => messages.some(({ files }) => files?.some(isRecording))

type PodcastAction = NonNullable<NonNullable<Order['podcast117']>['action']>
const ways: Readonly<Record<string, PodcastAction>> = {
  ...{
    begin: 'create_series',
    make: 'create_episode',
    render: 'render',
    publish: 'publish',
    unpublish: 'unpublish',
    delete: 'delete',
    remove: 'delete',
    play: 'play',
    list: 'list',
  },
}

/** Many a model calls it removing, and what is only to go offline must not be deleted. */
function actionOf(way: string, clause: string): PodcastAction {
  // Only the first word counts, and it has to be in lower case: “render its sound” gives “render”.
  // An empty or unlisted way falls back to making an episode, which takes nothing away.
  const action = ways[way.split(' ', 1)[0]!] ?? 'create_episode'
  return action === 'delete' && says(clause, 'unpublish', 'offWeb') ? 'unpublish' : action
}

const endings: Partial<Record<PodcastAction, readonly string[]>> = {
  delete: ['take'],
  publish: ['publish', 'bring toWeb', 'put toWeb'],
  unpublish: ['unpublish', 'take offWeb'],
}

/** The longest name of a series that a message holds, or the one that it means: "my bees podcast" is "Morning Bees". */
function seriesSaid(message: string): string {
  const there = state.podcastCatalog117.series.map(({ title }) => ({ id: title, title: title.trim() }))
  // With “Bees” and “Morning Bees” both there, a message that holds the longer name holds the
  // shorter as well, so sorting by length picks “Morning Bees”.
  const [whole] = there
    .filter(({ title }) => title && message.toLowerCase().includes(title.toLowerCase()))
    .sort((one, other) => other.title.length - one.title.length)
  if (whole) return whole.title
  // At most one of the two is filled: the word before “podcast”, or the one behind “podcast
  // about”. Without a match both are undefined and the name is empty.
  const [, before, behind] = ownPodcast.exec(message) ?? []
  const name = before ?? behind ?? ''
  // “newest” in “my newest podcast” is no name. Two series that fit count as none, as either could
  // be the wrong one.
  const [one, ...others] = saysOnly(name, 'little', 'last', 'newly', 'podcast') ? [] : findMeant(there, name)
  return one && others.length === 0 ? one.title : ''
}
const [own, podcast] = [
  'my|our|the|mein\\p{L}*|unser\\p{L}*|de[nmrs]|die|mi|nuestro|mon|notre|il mio|mio|meu',
  'podcasts?|series|serie|série',
]
/**
 * The lazy group lets one more word stand in between: in “my weekly bees podcast” it takes
 * “weekly”, and “bees” is captured. The hyphen covers “Cars-Podcasts”, and `\p{L}` needs the `u`
 * flag.
 */
const ownPodcast = new RegExp(
  `(?<!\\p{L})(?:${own}) (?:\\p{L}+ )??([\\p{L}\\d]+)[\\s-](?:${podcast})(?!\\p{L})|(?<!\\p{L})(?:${own}) (?:${podcast}) (?:about|on|über|de|sobre|sur|di|su) (?:las? |los |les |le )?([\\p{L}\\d]+)`,
  'iu',
)

/** "… that says: Hello and good night" */
const toBeSaid =
  /(?<!\p{L})(?:that says|which says|saying|die sagt|mit dem text|que diga|qui dit|che dice|que diz)\s*[:：]\s*(\S[\s\S]*)$/iu

/** "It", "the newest episode", "the latest Morning Bees episode" */
const isLatest = (what: string) =>
  saysOnly(
    what
      // "The latest on bees" is a title.
      .replace(new RegExp(`(?<!(?:on|about|über|sobre|sur|su) )${escapePattern(seriesSaid(what))}`, 'i'), ' ')
      .replace(/(?<!\p{L})(?:episode|folge|episodio|épisode|episódio)(?!\p{L})/giu, 'podcast'),
    'it',
    'little',
    'podcast',
    'last',
  )

const mostNamed = 12
const episodes = () => state.podcastCatalog117.series.flatMap((one) => one.episodes)

/**
 * It has to be spread first: what `order` knows then replaces the null, and what doesn't belong to
 * the action stays null.
 */
const nothing = { series: null, title: null, topic: null, voice: null, episode: null, script: null }

export const wishes: Wish[] = [
  {
    name: 'aloud',
    brief: '',
    told: { voice: 'name of the voice that is to read the last answer or a file aloud, if one is named' },
    takesFiles: true,
    signs: ['aloud'],
    sure: ['= aloud read it all stored office'],
    isSure: (_, clause, chat) => Boolean(hasAnswer(chat) || (chat && holdsFiles(chat, clause))),
    isMeant: (_, message) => says(message, 'aloud'),
    isHarmless: () => true,
    offer: 'Read it aloud',
    // A model may write there what is to be read.
    order: ({ voice: named = '' }, clause) => {
      // A name that the clause doesn't contain is dropped, and the order goes out with an empty
      // voice.
      const voice = folded(clause).includes(folded(named)) ? named : ''
      return { intent: 'voice_action', voice117: { action: 'speak', voice, description: null } }
    },
  },
  {
    name: 'silence',
    told: { speech: 'what is read aloud, to be silent' },
    isHarmless: () => true,
    signs: ['finish voice', 'stop voice', 'finish aloud', 'stop aloud'],
    offer: 'Be silent',
    isOwnAnswer: true,
    act(_, chat) {
      ttsStop20()
      return voiceSays(chat)('silent')
    },
  },
  {
    name: 'voice',
    told: { sound: 'how the voice that reads answers aloud is to sound, in English' },
    signs: ['voice'],
    offer: 'Change the voice',
    // The sound is asked for in English whatever the user speaks, so it can't be checked against
    // the clause as the name in `aloud` is.
    order: ({ sound = '' }) => ({
      intent: 'voice_action',
      voice117: { action: 'describe', description: sound, voice: null },
    }),
  },
  {
    name: 'transcript',
    brief: '',
    told: { name: 'name of the recording that is to be written out word for word, and not only answered from' },
    takesFiles: true,
    isNear: ({ messages }) => holdsRecording(messages.slice(-4)),
    isPossible: (_, __, chat) => chat !== undefined && holdsRecording(chat.messages),
    reads: () => true,
    isLong: true,
    order: () => ({ intent: 'voice_action', voice117: { action: 'transcribe', voice: null, description: null } }),
  },
  {
    name: 'podcast',
    brief: '',
    takesFiles: true,
    told: {
      way: 'make, render its sound, publish, unpublish, delete, play, list, or begin a series',
      what: 'title of the episode, or what it is to be about. Empty: this conversation',
    },
    more: {
      script: 'the words that it is to say, where the user gives them',
      series: 'its series',
      voice: 'who speaks',
    },
    // "Delete it", and not any words behind that.
    settles: ({ way = '', ...found }) => ({ ...found, way: way && (/^\w+/.exec(way.toLowerCase())?.[0] ?? 'make') }),
    // The clause matters only to a deletion, so an empty one is enough to tell whether an episode
    // is to be made.
    quotes: ({ way = '' }) => (actionOf(way, '') === 'create_episode' ? ['what', 'script'] : []),
    names: () =>
      episodes()
        .map(({ title }) => title)
        .slice(-mostNamed),
    // A new episode or series has no title to be found yet, and “the newest one” gives none, so
    // both are compared with an empty list. The last argument puts a title back as `what` and
    // keeps the other values.
    unmet: ({ way = '', what = '', ...found }) => {
      const isNew = /^create/.test(actionOf(way, ''))
      const isPointing = isLatest(what)
      return unmetAmong(what, isNew || isPointing ? [] : episodes(), (title) => ({ ...found, way, what: title }))
    },
    signs: ['podcast'],
    makes: ({ way = '' }) => way === 'render' || actionOf(way, '') === 'create_episode',
    ends({ way = '' }) {
      const by = endings[actionOf(way, '')]
      return by && { by, of: 'what' }
    },
    offer: ({ way = '' }) =>
      ({
        render: 'Render it',
        publish: 'Publish it',
        unpublish: 'Take it down',
        delete: 'Delete it',
        remove: 'Delete it',
      })[way] ?? 'Make the episode',
    // "Publish it", "An episode about bees for Morning Bees"
    isNear: (chat, message) => Boolean(latestAnswer(chat)?.episode117) || seriesSaid(message) !== '',
    reads: ({ way }) => way === 'list',
    order({ way = '', what = '', script: given = '', series: named = '', voice = '' }, clause) {
      const action = actionOf(way, clause)
      // A model that has ordered an episode before may only repeat the columns that it knows.
      const series = named || (action === 'create_series' ? '' : seriesSaid(clause))
      // The model's script goes first. Without one, “… that says: Hello” gives “Hello”.
      const script = given || (toBeSaid.exec(clause)?.[1]?.trim() ?? '')
      // For a new episode `what` is the topic. For publishing, deleting and the like it names one
      // that exists, and “the newest episode” becomes an empty string.
      const about =
        action === 'create_episode' ? { topic: what, script, voice } : { episode: isLatest(what) ? '' : what }
      // A series to begin may have its name in `what`: “begin” with “Morning tea” and no series
      // gives “Morning tea”. `seriesSaid` isn't asked there, since it finds only series that
      // exist.
      const ofSeries = action === 'create_series' ? series || what : series
      return { intent: 'podcast_action', podcast117: { ...nothing, action, ...about, series: ofSeries } }
    },
  },
]
