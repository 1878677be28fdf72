import { rowControls } from '#chats/messages/row-parts'
import { allSettings, isScreen, linkNameOf, type Setting, screensElsewhere, settingNamed } from '#kit/settings-table'
import { isInflected } from '#rules/language/titles'
import type { settingsSays } from '#settings/says'
import { isFiller } from '#wishes/said'
import type { ThingThere } from '#wishes/wish'

/** Among so many one finds one's own. */
const most = 3

/** "Settings", and not one of its screens. "What you did today" has no word of its place either, and means one all the same. */
export const isSettings = (sought: string): boolean =>
  !isInstalling(sought) && wordsIn(sought).length === 0 && (!sought.trim() || /settings?|preferences/i.test(sought))

/** Not every browser offers it to the app: then its own menu has it. */
export const isInstalling = (sought: string): boolean =>
  /install|home ?screen|(?:get|download) (?:the|an?) (?:\w+ )?app\b/i.test(sought)

/** What stands on the page itself, with further words for it. Its sentence tells where. */
const onPage = {
  'at.temporary': 'temporary private incognito mode secret unsaved chat conversation',
  'at.learning': 'no longer learning about the user',
  'at.archived': 'archived archive chats conversations',
  'at.project': 'project projects folder called',
  'at.voiceNote': 'voicenote voicenotes voicemessage audio message recorded',
  'at.find': 'find search words text inside this chat conversation',
  'at.shortcuts': 'keyboard shortcuts hotkeys keys slash commands quick search find chats',
  'at.call': 'voice phone video call calls camera see talk handsfree',
  'at.dictate': 'dictate dictation microphone mic speak speech into text write down type instead of typing',
  'at.effort': 'effort thinking think longer deeper thorough thoroughly mode fast deep',
  'at.agent': 'agent agents research explore plan',
  'at.message': 'delete edit copy forward select single several message messages last answer reply',
  'at.quote': 'quote cite part sentence words answer selection reply',
  'at.attach': 'attach add send upload share photo picture file document another gallery',
  'at.offline': 'message messages offline without connection internet signal waits lost sent later',
  'at.failed': 'send message again failed retry try not sent',
  'at.chats': 'other all list sidebar chats conversations',
  'at.canvas': 'edit code by hand myself editor canvas',
  'at.model': 'model that answers now',
  'at.cost': 'cost costs price pricing free money anything pay paid payment fee subscription',
  'at.link': 'link address that opens start prompt question typed ready message',
  'at.language': 'language of the interface menus labels translated german spanish french italian portuguese chinese',
  'at.annotate': 'annotate draw write mark circle picture photo',
} as const

interface Places {
  rows: Setting[]
  onPage: (keyof typeof onPage)[]
  /** Titles of what can be done with a message. */
  controls: string[]
}

/** What is longer tells more than what it is called. */
const longestName = 40

interface Place extends Partial<Record<keyof Places, unknown>> {
  text: string
}

/** All that can be found, each with the words that speak of it. */
function everyPlace(
  settings: readonly Setting[],
): (Place & Partial<{ [kind in keyof Places]: Places[kind][number] }>)[] {
  return [
    ...settings.map((row) => ({ rows: row, text: [row.title, row.about, row.words].join(' ') })),
    ...Object.entries(onPage).map(([spot, text]) => ({ onPage: spot as keyof typeof onPage, text })),
    ...Object.values(rowControls).flatMap(({ title }) =>
      typeof title === 'string' && title !== 'More' && title.length < longestName
        ? { controls: title, text: `${title} answer message` }
        : [],
    ),
  ]
}

/** What the app has for that, the likeliest alone. A model says in English what is sought. */
export function placesFor(sought: string): Places {
  const words = wordsIn(sought)
  const settings = [...allSettings(), ...screensElsewhere()].filter(({ id }) => id !== 'settings-general')
  const none = { rows: [], onPage: [], controls: [] }
  if (isInstalling(sought)) return { ...none, rows: settings.filter(({ id }) => id === 'installRow93') }
  const isCalled = (name: string) => name.toLowerCase() === sought.trim().toLowerCase()
  const called = settings.filter(({ title }) => isCalled(title))
  const spot = (Object.keys(onPage) as (keyof typeof onPage)[]).filter((one) => isCalled(onPage[one]))
  if (called.length + spot.length > 0) return { ...none, rows: called, onPage: spot }
  const places = everyPlace(settings).map((place) => {
    const has = wordsFound(words, place.text)
    return { ...place, has: place.controls && !isMostly(place.controls, has) ? [] : has }
  })
  // Of "suggested questions" nothing knows the questions, and the Feed isn't meant.
  const known = new Set(places.flatMap(({ has }) => has))
  if (known.size * 2 <= words.length) return none
  // What few places have tells more: "notifications on my phone".
  const countOf = (word: string) => places.filter(({ has }) => has.includes(word)).length
  const weightOf = (has: readonly string[]) =>
    (has.length * 2 > words.length ? has.length : 0) + has.reduce((sum, word) => sum + 1 / countOf(word), 0) / 100
  const best = Math.max(...places.map(({ has }) => weightOf(has)))
  const alike = places.filter(({ has }) => weightOf(has) === best)
  // "Connectors" are called so, and a lost connection is only near.
  const exactly = alike.filter(({ text, has }) =>
    has.every((word) => wordsIn(text).some((one) => isInflected(one, word))),
  )
  const likeliest = exactly.length > 0 ? exactly : alike
  // "Which agents are there?": settings that only speak of some aren't meant, nor is that of translations by "the language".
  const isThere = likeliest.some(({ onPage }) => onPage)
  const found = likeliest.filter(({ rows, has }) => !isThere || !rows || partOf(rows.title, has) > 0.5)
  const those = <Kind extends keyof Places>(kind: Kind) =>
    found.flatMap((place) => place[kind] ?? []).slice(0, most) as Places[Kind]
  return { rows: those('rows'), onPage: those('onPage'), controls: those('controls') }
}

/** "Which model answers?" has a word of "Regenerate with a different model", and means nothing of the kind. */
const isMostly = (title: string, has: readonly string[]): boolean => partOf(title, has) >= 0.5

function partOf(title: string, has: readonly string[]): number {
  const own = wordsIn(title)
  return own.filter((one) => has.some((word) => isSame(one, word))).length / own.length
}

const idle =
  /^(?:app|this|how|your|vexora|settings?|preferences|open|where|create|change|ask|many|everything|use|using|connect)$/

function wordsIn(text: string): string[] {
  // "Is it backed up?" has nothing to do with "back to defaults".
  const whole = text.toLowerCase().replace(/\bback(?:ed|ing)?[ -]up\b/g, 'backup')
  return (whole.match(/\p{L}{3,}/gu) ?? []).filter((word) => !idle.test(word) && !isFiller(word))
}

/** "Approval" is sought where "approve" stands. "Short notes" are no shortcuts, and a mode is no model. */
const isSame = (one: string, other: string) =>
  isInflected(one, other) || (one.slice(0, 5) === other.slice(0, 5) && Math.abs(one.length - other.length) <= 3)

/** Those of them that a place has. "Hands free" is one word there, and "free" alone speaks of costs. */
function wordsFound(words: readonly string[], text: string): string[] {
  const there = wordsIn(text)
  return words.filter((word, at) =>
    there.some((one) => isSame(one, word) || one === word + words[at + 1] || one === words[at - 1] + word),
  )
}

/** Where some of the words stand nowhere, a model tells which of all places is meant. Empty where they leave no doubt. */
export function placesToChoose(sought: string): ThingThere[] {
  const settings = [...allSettings(), ...screensElsewhere()].filter(({ id }) => id !== 'settings-general')
  const words = wordsIn(sought)
  const isWhole = everyPlace(settings).some(
    ({ text }) => words.length > 0 && wordsFound(words, text).length === words.length,
  )
  if (isWhole || isSettings(sought) || isInstalling(sought)) return []
  return [
    ...settings.map(({ title, about }) => ({ title, ...(about && { about }) })),
    ...Object.values(onPage).map((title) => ({ title })),
  ]
}

/**
 * With what is set there now, which may be all that was asked: “Models (now: Quick)”. And with what it is for, where only that speaks of what was
 * sought: “Devices (Your phone, laptop and desktop Chrome)”.
 */
export function wayFor(row: Setting, sought: string, words: ReturnType<typeof settingsSays>): string {
  const has = (text: string) => wordsIn(sought).some((word) => wordsIn(text).some((one) => isSame(one, word)))
  const about = !has(row.title) && row.about && has(row.about) && row.about
  const value = row.value?.()
  const told = [about, value && words('setNow', { value })].filter(Boolean).join(' · ')
  return told ? `${wayTo(row)} (${told})` : wayTo(row)
}

/** A link to it, with the screens that lead there. Without a row it leads to Settings. */
export function wayTo(row?: Setting): string {
  const above = (one: Setting | undefined): string[] =>
    one ? [...above(isScreen(one) ? settingNamed(one.under ?? '') : undefined), one.title] : []
  return `[${['Settings', ...above(row)].join(' → ')}](vexora://${row ? linkNameOf(row) : 'settings'})`
}
