/*
 * Turns wishes about podcasts and voices into actions and answers them in the chat. A podcast wish
 * either stands by itself (list, new series, new episode) or needs an episode that exists, which
 * is looked up in state.podcastCatalog117 and handed to one of the acts. Making an episode runs on
 * into the same render act, so writing and speaking are one turn with two messages. The voice
 * branch finds a preset, the words of a recording or a text to read aloud. Every path ends in a
 * Dispatch, mostly the one that say returns, and handled: false leaves the turn to others.
 */
import { isAnswer, latestAnswer } from '#chats/messages/latest-answer'
import { holdsOthersWords } from '#chats/others-words'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, PodcastSeries } from '#core/records'
import { state } from '#core/state'
import { type Attachment, notesOf } from '#files/attachment'
import { fileEditCandidates51, fileEditNamed51 } from '#files/changes/file-meant'
import { withFilePicked } from '#files/changes/which-file'
import { contentOf } from '#files/changes/whole-text'
import { fileStore20 } from '#files/store'
import { findMeant } from '#memory/find-record'
import { RELAY65 } from '#relay/deployment'
import { begunLarge } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { setFeedLive83 } from '#talk/progress'
import { say } from '#talk/say'
import { findMessage } from '#talk/send-label'
import type { Dispatch } from '#talk/turn-record'
import type { Episode, Failed } from '#voice/podcast/catalogue'
import { deleteEpisode } from '#voice/podcast/delete-episode'
import { subscriptionCode117 } from '#voice/podcast/feed'
import { podcastPublishEpisode117, podcastUnpublishEpisode117 } from '#voice/podcast/put-into-feed'
import { podcastRenderEpisode117 } from '#voice/podcast/speak-episode'
import {
  newTopic,
  podcastCreateEpisodeArgs117,
  podcastCreateSeriesArgs117,
  podcastListText117,
  podcastSelected117,
  pointsToText,
  repeatsTopic,
  scriptFromTalk,
  seriesFor,
} from '#voice/podcast/write-episode'
import { readAloud } from '#voice/read-aloud/read-aloud'
import { type VoiceSays, voiceSays } from '#voice/says'
import { resolveVoiceId117 } from '#voice/voices'
import { describeVoiceArgs117 } from '#voice/voices-screen'
import { isRecording, namesFile } from '#voice/wishes'
import { saysOnly } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'

type PodcastWish = Record<'series' | 'title' | 'topic' | 'voice' | 'episode' | 'script', string>

/** Empty where nothing was said of it. */
function wishOf({ podcast117 }: Understanding): PodcastWish {
  // With '' in place of undefined, the callers can test each wish by its truth alone and pass it
  // on as a string.
  const names = ['series', 'title', 'topic', 'voice', 'episode', 'script'] as const
  return Object.fromEntries(names.map((name) => [name, podcast117?.[name] ?? ''])) as PodcastWish
}

/**
 * A failure that brings no cause is told with the words under podcast.faults.other.
 */
const whyNot = (words: VoiceSays, { error, cause = 'other' }: Failed) => words(`podcast.faults.${cause}`, { error })

/**
 * The order of the checks matters: list and the two create actions need no existing episode, so
 * they return before the lookup. What is left after the check for a missing action is a key of
 * acts.
 */
export async function tendPodcast(asked: Asked): Promise<Dispatch> {
  const { chat, said, understanding } = asked
  const words = voiceSays(said)
  const action = understanding.podcast117?.action
  const wish = wishOf(understanding)
  if (action === 'list') return say(chat, podcastListText117(words))
  if (action === 'create_series') {
    const made = podcastCreateSeriesArgs117(wish.series)
    return say(chat, made.ok ? words('podcast.seriesMade', { title: made.series.title }) : whyNot(words, made))
  }
  if (action === 'create_episode') return makeEpisode(asked, wish)
  if (!action) return say(chat, words('podcast.ways'))
  // Either field may hold the name of the episode, and the episode field wins. If nothing is
  // found, the series name serves as the title in the answer, and without that the user hears that
  // there is none.
  const called = wish.episode || wish.title
  const found = findEpisode(called, wish.series, chat)
  if (found) return acts[action](chat, found.episode, found.series, words)
  const title = called || wish.series
  return say(chat, title ? words('podcast.unknown', { title }) : words('podcast.none'))
}

/** The one of that title; else the one that the last answer speaks of, or the newest. */
function findEpisode(title: string, seriesTitle: string, chat: Chat) {
  // Spaces at the ends and capitals don't count: " Spring Hives" is the same as "spring hives".
  const isCalled = (called: string, name: string) => called.trim().toLowerCase() === name.trim().toLowerCase()
  const { series: catalogue } = state.podcastCatalog117
  // "My bees podcast" is "Morning Bees", and the episode of another series is never meant.
  const called = catalogue.map((series) => ({ ...series, id: series.series_id, series }))
  // A series wish that holds no more than words like "podcast" names no series, so the whole
  // catalogue is searched.
  const isAny = !seriesTitle || saysOnly(seriesTitle, 'podcast', 'little')
  const wanted = isAny ? catalogue : findMeant(called, seriesTitle).map(({ series }) => series)
  const all = wanted.flatMap((series) => series.episodes.map((episode) => ({ series, episode })))
  // A title that matches nothing gives undefined and doesn't fall back to the newest episode.
  // Otherwise "delete X" with a mistyped X would delete another one.
  if (title) return all.find(({ episode }) => isCalled(episode.title, title))
  const shown = latestAnswer(chat)?.episode117
  // toSorted works on a copy, so the order of the list stays as it was. With no episodes at all,
  // at(-1) gives undefined, and the caller says that there is none.
  return (
    all.find(({ episode }) => episode.episode_id === shown) ??
    all.toSorted((one, other) => one.episode.createdAt - other.episode.createdAt).at(-1)
  )
}

/** Where the user hasn't said what it is to say, it says what was talked about. */
async function makeEpisode({ chat, text, said, generation }: Asked, wish: PodcastWish): Promise<Dispatch> {
  const words = voiceSays(said)
  const stop = generation.controller.signal
  const { series } = wish
  // A topic that merely points to a text, as pointsToText sees it, doesn't count as a subject.
  // There must then be an answer or a file with notes in the chat to write from.
  const isNamed = wish.topic !== '' && !pointsToText(wish.topic)
  const hasTalk = isNamed || chat.messages.some((one) => one.role === 'assistant' || notesOf(one).length > 0)
  if (!wish.script && !hasTalk) return say(chat, words('podcast.about'))
  const topic = newTopic(chat, wish.topic, seriesFor(series))
  // Checked before the script is written, so that no model call is spent on an episode that would
  // be turned down.
  const repeats = repeatsTopic(topic, seriesFor(series))
  if (repeats) return say(chat, whyNot(words, repeats))
  // The progress line belongs to the chat on the screen, so work in another chat leaves it alone.
  // A script that the user gave needs no writing and shows none.
  if (!wish.script && state.currentChatId === chat.id) setFeedLive83(words('podcast.writes'))
  const written = wish.script ? { title: '', script: wish.script } : await scriptFromTalk(chat, text, stop)
  // The user may have stopped the turn while the script was being written. Nothing is said or
  // stored then, and handled: true keeps the turn from going on elsewhere.
  if (stop.aborted) return { handled: true }
  if (!written) return say(chat, words('podcast.notWritten'))
  // A voice that was asked for by name has to resolve: an unknown one ends in a message and isn't
  // replaced by the usual voice.
  const voice = wish.voice ? resolveVoiceId117(wish.voice) : state.voice76
  if (!voice) return say(chat, words('podcast.noVoice', { name: wish.voice }))
  // An episode needs a series. One is made if none is selected or if the user named one, and
  // makeSeries adds nothing where that title is there already. The default title comes from the
  // words of the user's language.
  if (!podcastSelected117() || series) makeSeries(series || words('podcast.series'))
  const made = podcastCreateEpisodeArgs117({
    seriesTitle: series,
    // What is said word for word has no heading.
    title: wish.title || written.title || begunLarge(wish.topic),
    topic,
    script: written.script,
    voice,
  })
  if (!made.ok) return say(chat, whyNot(words, made))
  // Whoever hears it sees nothing of what stands below an answer.
  const order = findMessage(chat, generation.messageId20)
  // besideAnswer is called only where something has set it on late. It gets the script and the
  // message of the user that this turn answers.
  const beside = await guard(
    'Looking at an episode',
    async () => late.besideAnswer?.(chat, written.script, order),
    undefined,
  )
  // Awaited before rendering, so that the message about the script stands in the chat ahead of the
  // one about the sound.
  await say(chat, words('podcast.written', { title: made.episode.title }), holdsOthersWords(chat) ? beside : undefined)
  return acts.render(chat, made.episode, made.series, words)
}

function makeSeries(title: string): void {
  // Capitals are ignored, so "morning bees" makes no second series beside "Morning Bees".
  const isThere = state.podcastCatalog117.series.some((one) => one.title.toLowerCase() === title.trim().toLowerCase())
  if (!isThere) podcastCreateSeriesArgs117(title)
}

/** An episode with the button that plays it. */
const heard = (episode117: string, words: VoiceSays) => ({ episode117, listen: words('podcast.listen') })

type Act = (chat: Chat, episode: Episode, series: PodcastSeries, words: VoiceSays) => Promise<Dispatch>

/**
 * The keys are the actions that need an existing episode. Since the Record names each of them,
 * leaving one out is a type error, and so is an action that tendPodcast can't find here.
 */
const acts: Record<'render' | 'play' | 'publish' | 'unpublish' | 'delete', Act> = {
  async render(chat, { episode_id: id }, _, words) {
    if (state.currentChatId === chat.id) setFeedLive83(words('podcast.speaks'))
    const made = await podcastRenderEpisode117(id)
    if (!made.ok) return say(chat, whyNot(words, made))
    return say(chat, words('podcast.ready', { title: made.title }), heard(id, words))
  },
  async play(chat, { episode_id: id, title, audioBytes, audioUrl }, _, words) {
    // Sound may be held as bytes or stand at an address. Either is enough to offer the button, and
    // only an episode with neither is told to have no sound.
    if (!audioBytes && !audioUrl) return say(chat, words('podcast.noSound'))
    return say(chat, words('podcast.here', { title }), heard(id, words))
  },
  async publish(chat, { episode_id: id }, series, words) {
    const done = await podcastPublishEpisode117(id)
    if (!done.ok) return say(chat, whyNot(words, done))
    const { feedUrl } = subscriptionCode117(series, RELAY65)
    const isOnlyHere = /^https?:\/\/(?:localhost|127\.|\[::1\])/.test(feedUrl)
    const lines = [
      words('podcast.published', { title: done.title }),
      `${words('podcast.feed')} <${feedUrl}>`,
      ...(isOnlyHere ? [words('podcast.onlyHere')] : []),
    ]
    return say(chat, lines.join('\n'))
  },
  async unpublish(chat, { episode_id: id }, _, words) {
    const done = await podcastUnpublishEpisode117(id)
    return say(chat, done.ok ? words('podcast.unpublished', { title: done.title }) : whyNot(words, done))
  },
  /** What is public goes offline first: once the episode is gone, nobody would ask the server again. */
  async delete(chat, { episode_id: id, title, audioUrl, removal117 }, _, words) {
    // Either mark, an audioUrl or a removal117, leads to the server first. An episode with neither
    // gives null here and is deleted straight away.
    const offline = audioUrl || removal117 ? await podcastUnpublishEpisode117(id) : null
    // If taking it offline fails, the episode stays in the catalogue, so that the user can ask
    // again. For null, the optional access gives undefined, which isn't false, and the deletion
    // goes on.
    if (offline?.ok === false) return say(chat, whyNot(words, offline))
    await deleteEpisode(id)
    return say(chat, words('podcast.deleted', { title }))
  },
}

/** What was heard in it when it was sent. */
async function wordsOf({ text, attachmentId20 }: Attachment): Promise<string> {
  // The text on the attachment wins, and the file store is read only if there is none. A recording
  // without words gives '', which the caller filters out.
  return text || (attachmentId20 && (await fileStore20.get(attachmentId20))?.text) || ''
}

/** What the files say that a message means: they come with it, or it names one of those that the chat holds. */
async function textOfFiles(asked: Asked): Promise<string> {
  const { chat, text, files } = (await withFilePicked(asked)) ?? asked
  const there = fileEditCandidates51(chat, files)
  const named = fileEditNamed51(there, text)
  const isOfFile = named.length > 0 || files.length > 0 || namesFile(text)
  // Files named in the message win. Otherwise as many are taken from the front as came with it:
  // two attached give slice(0, 2), a mere "the file" gives slice(0, 1), and a message about no
  // file gives slice(0, 0), which is empty.
  const meant = named.length > 0 ? named : there.slice(0, isOfFile ? Math.max(1, files.length) : 0)
  const read = ({ attachmentId, ...file }: (typeof meant)[0]) => contentOf({ ...file, attachmentId20: attachmentId })
  // Promise.all keeps the order of meant, so the texts are joined in the order of the files,
  // whichever is read first.
  return (await Promise.all(meant.map(read))).map(({ text }) => text).join('\n\n')
}

/** "A bit slower" is no other voice, and has its place where the voices are. */
const ofPace = /(?<!\p{L})(?:slow|fast|quick|speed|pace)/iu

export async function tendVoice(asked: Asked): Promise<Dispatch> {
  const { chat, said, files, understanding } = asked
  const says = voiceSays(said)
  const { action, description, voice } = understanding.voice117 ?? {}
  if (action === 'describe') {
    // A description says more than a name, so it is tried first. With neither, '' is passed on.
    const chosen = describeVoiceArgs117(description || voice || '')
    if (!chosen.ok) {
      // A wish about pace gets just the list of voices, without the reason why none fits. "Slower"
      // counts, but "breakfast" doesn't, because a letter stands right before its "fast".
      const why = ofPace.test(description ?? '') ? '' : `${says.retell('noVoice', chosen.error)} `
      return say(chat, why + says('voices'))
    }
    const { name, desc } = chosen.preset
    return say(chat, says('closest', { name, sound: desc.replace(/\.$/, '') }))
  }
  if (action === 'transcribe') {
    // The files of this message come first, then those of earlier messages from the newest back.
    // The first group that holds a recording is used alone, so older recordings aren't mixed in.
    const [sent = []] = [files, ...chat.messages.toReversed().map((message) => message.files ?? [])].filter((some) =>
      some.some(isRecording),
    )
    if (sent.length === 0) return say(chat, says('noRecording'))
    const words = (await Promise.all(sent.filter(isRecording).map(wordsOf))).filter(Boolean)
    // Why there are none is told with the files of the turn.
    return words.length > 0 ? say(chat, words.join('\n\n'), { outsideText: true }) : { handled: false }
  }
  if (action !== 'speak') return say(chat, says('voiceWays'))
  const preset = voice ? resolveVoiceId117(voice) : state.voice76
  if (!preset) return say(chat, says('podcast.noVoice', { name: voice ?? '' }))
  // The text of a file goes before the last answer. If it is blank after trimming, the newest
  // answer with content that isn't itself the "reading" message is read.
  const written = (await textOfFiles(asked)).trim()
  // Said again, “read it to me” doesn't mean that it's being read.
  const answer = written
    ? { role: 'assistant' as const, content: written, ts: Date.now() }
    : chat.messages.findLast(
        (message) => isAnswer(message) && message.content.trim() && !voiceSays.heard(message.content, 'reading'),
      )
  if (!answer) return say(chat, says('nothingToRead'))
  // Text from a file has no message on the screen, so no button is found for it. readAloud then
  // gets a new one that is not in the page.
  const button = document.querySelector<HTMLElement>(`[data-msg-id74="${answer.id20}"] [data-tts]`)
  const isRead = readAloud(answer, button ?? document.createElement('button'), preset)
  return say(chat, says(isRead ? 'reading' : 'notRead'))
}
