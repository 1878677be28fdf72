import { findPlace } from '#chats/sharing/share-place'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { settingNamed } from '#kit/settings-table'
import { offerUndo } from '#kit/undo'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { applyTextSize76, applyTheme76, themeNames } from '#settings/appearance'
import { exportSettings131 } from '#settings/backup/file'
import { isInstalling, isSettings, placesFor, placesToChoose, wayFor, wayTo } from '#settings/places'
import { settingsSays } from '#settings/says'
import { storedTheme76, type Theme } from '#settings/theme'
import { saysOnly } from '#wishes/answers'
import { is, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Wish } from '#wishes/wish'

/** A model writes it in the language of the user at times. */
const looks: readonly [words: RegExp, theme: Theme][] = [
  [/dark|dunk|oscur|escur|scur|sombre|noir|night|nacht|noche|noturno|notte|nuit|深|暗|夜/i, 'dark'],
  [/light|bright|hell|clar|chiar|浅|亮/i, 'light'],
  [/system|auto|device|gerät/i, 'system'],
]

const lookIn = (words: string) => looks.find(([one]) => one.test(words))?.[1]

/** On the scale of the slider in Appearance, which ends at 100. */
const steps: readonly [words: RegExp, by: number][] = [
  [/small|klein|pequeñ|petit|piccol|menor|menos|小/i, -20],
  [/larg|bigg|größ|aumen|gross|gröss|grand|gros|maior|más|大/i, 20],
]

const isTextSize = (look: string) => !lookIn(look) && steps.some(([one]) => one.test(look))
const holdsSomething = ({ files, imageUrl, content }: Message) =>
  Boolean(files?.length || imageUrl) || content.includes('```')

const drive = /(?<!\p{L})(?:dropbox|google[ -]?drive|my drive)(?!\p{L})/iu

const saidLast = ({ messages }: Chat) => messages.findLast(({ role }) => role === 'user')?.content ?? ''

const saidIn = ({ messages }: Chat) => tellingOf('', messages)

/** "Open my phone's settings", while "How do I get you on my phone's home screen?" asks about the app. */
const isOfOthers = (message: string) =>
  says(message, 'settings') &&
  !says(message, 'ownPlace') &&
  (says(message, 'site', 'program') || (says(message, 'gadget') && !onDevice.test(message)))

/** "Are my chats safe?", "Can I have this app on my phone?": what was said there is none of it. */
function isOfThisApp(message: string, chat: Chat): boolean {
  const { pieces } = said(message)
  if (says(message, 'chats')) return !says(message, 'about', 'before', 'search')
  const isThis = (piece: Piece, at: number) =>
    is(piece, 'app') && (is(pieces[at - 1], 'these') || (is(pieces[at - 1], 'article') && !is(pieces[at - 1], 'some')))
  return pieces.some(isThis) && !chat.buildJob && !says(message, 'make', 'repair')
}

/** "Does it work offline here?", and nothing that is near, or stands on a page. */
const asksOfHere = (message: string, chat: Chat): boolean =>
  here.test(message) &&
  message.length < 80 &&
  !says(message, 'sky', 'near', 'venue', 'site', 'time', 'own', 'amount', 'put') &&
  !chat.buildJob &&
  !late.hasPage?.(chat.id)
const here = /(?<!\p{L})(?:here|hier|aquí|ici|qui|aqui)(?!\p{L})|这里/iu

/** "Open settings on my iPad" is said where the app is open. */
const onDevice =
  /(?<!\p{L})(?:on|auf|en|sur|sul|no) (?:my|this|mein\p{L}*|diese\p{L}*|mi|este|mon|ce|mio|meu)(?!\p{L})/iu

const isOfSetup = (message: string) => says(message, 'setup') && !says(message, 'talk', 'chats', 'all')

function resizeText(by: number, said: string): string {
  const says = settingsSays(said)
  const line = says(by > 0 ? 'larger' : 'smaller')
  const before = state.textSize76
  applyTextSize76(Math.min(100, Math.max(0, before + by)))
  offerUndo(line, () => applyTextSize76(before), { back: says(by > 0 ? 'smaller' : 'larger'), said })
  return `${line} ${says('where')}`
}

async function openFiles(chat: Chat): Promise<string> {
  return settingsSays(chat)((await late.openCanvas20?.(chat)) ? 'filesOpen' : 'at.canvas')
}

export const wishes: Wish[] = [
  {
    name: 'setting',
    told: { sought: 'in English: anything about this app' },
    isCommon: true,
    leads: true,
    signs: ['settings', 'ownPlace'],
    isNear: (chat, message) => isOfThisApp(message, chat) || asksOfHere(message, chat),
    sure: ['open/show settings', 'settings'],
    // What is being built, or open in the browser, has settings of its own.
    isSure: ({ open, show }, clause, chat) =>
      // "设置吧" sets something.
      ((open ?? show) ? isToldAsOrder(clause) : saysOnly(clause, 'settings') && !says(clause, 'sets')) &&
      !chat?.buildJob &&
      !(chat && late.hasPage?.(chat.id)),
    // "How do I report a bug to GitHub?"
    // To show a place does nothing, so whoever asks how gets it at once.
    isMeant: (_, message) => !says(message, 'site', 'program', 'device'),
    unmet({ sought = '' }) {
      const there = placesToChoose(sought)
      const meant = ([title = sought]: readonly string[]) => ({ sought: title })
      return there.length > 0 ? { names: [sought], there, meant, isGuess: true } : null
    },
    isPossible: ({ sought = '' }, message) =>
      !isOfOthers(message) &&
      (isSettings(sought) || isInstalling(sought) || Object.values(placesFor(sought)).flat().length > 0),
    reads: () => true,
    isOwnAnswer: true,
    act({ sought = '' }, chat) {
      const words = settingsSays(chat)
      if (isSettings(sought)) {
        if (isToldAsOrder(saidLast(chat))) late.openSettings76?.()
        return words('places', { ways: wayTo() })
      }
      const { rows, onPage, controls } = placesFor(sought)
      if (onPage.includes('at.canvas') && chat.buildJob) return openFiles(chat)
      const inSettings =
        rows.length > 0 && words('place', { ways: rows.map((row) => wayFor(row, sought, words)).join(', ') })
      const atMessage = controls.length > 0 && words('at.control', { names: controls.join('”, “') })
      const model = settingNamed('settings-models')?.value?.() ?? ''
      const agents = state.teamAgents129.flatMap(({ name }) => name || []).join(', ')
      const own = onPage.includes('at.agent') && agents !== '' && words('ownAgents', { names: literal(agents) })
      return (
        [...onPage.map((spot) => words(spot, { model, find: findPlace })), own, atMessage, inSettings]
          .filter(Boolean)
          .join(' ') || words('install')
      )
    },
  },
  {
    name: 'look',
    brief: '',
    told: { look: 'dark, light or system: how the app is to look. Or larger or smaller: its text' },
    isHarmless: () => true,
    offer: 'Change the look',
    signs: ['look'],
    sure: ['start look', 'look start', 'onto look', 'make look'],
    // What is being built has a look of its own, and so has a file or a picture.
    isSure: ({ look = '', make }, _, chat) =>
      !chat?.buildJob &&
      (make === undefined ? lookIn(look) !== undefined : isTextSize(look) && !chat?.messages.some(holdsSomething)),
    isOwnAnswer: true,
    act({ look = '' }, chat) {
      const said = saidIn(chat)
      const words = settingsSays(said)
      const [before, theme] = [storedTheme76(), lookIn(look)]
      const step = steps.find(([one]) => one.test(look))?.[1]
      if (!theme && step) return resizeText(step, said)
      if (!theme) return words('which')
      applyTheme76(theme)
      const line = words('look', { name: themeNames[theme] })
      offerUndo(line, () => applyTheme76(before), { back: words('look', { name: themeNames[before] }), said })
      return `${line} ${words('where')}`
    },
  },
  {
    name: 'effort',
    told: { effort: 'deep or fast: how long you think before each answer from now on' },
    isHarmless: () => true,
    signs: ['effort'],
    isOwnAnswer: true,
    act({ effort = '' }, chat) {
      const isDeep = !/fast|quick|short|less/i.test(effort)
      late.pickMode111?.(isDeep ? 'deep' : 'fast')
      return settingsSays(chat)('effort', { isDeep })
    },
  },
  {
    name: 'backup',
    brief: '',
    told: { what: 'what to hand over as a file: this chat, all chats, everything, or the setup alone, for others' },
    // "Save everything to a file"
    signs: ['backup', 'store all stored'],
    // Nothing is lost by a file too many, but it holds all that is private.
    reads: () => true,
    makes: () => true,
    isOwnAnswer: true,
    async act({ what = '' }, chat) {
      const words = settingsSays(chat)
      // Copies that go to a drive by themselves are set up there.
      if (drive.test(`${what} ${saidLast(chat)}`)) return words('place', { ways: wayTo(settingNamed('selfChat160')) })
      // A colleague is to have none of the private talks.
      if (/setup/i.test(what) || isOfSetup(saidLast(chat))) {
        const [team, all] = ['settings-teamfiles', 'exportSettings131Row'].map((id) => wayTo(settingNamed(id)))
        return words('setup', { team, all })
      }
      // Whoever wants to pass on one talk must not be handed all the others with it.
      const isOne = says(`${what} ${saidLast(chat)}`, 'talk') && !says(what, 'chats')
      if (isOne && (await (await import('#chats/sharing/export')).exportChatMarkdown159(chat.id)))
        return words('chatFile')
      return words((await exportSettings131()) ? 'backup' : 'noBackup')
    },
  },
  {
    name: 'restore',
    told: { what: 'chats that are missing in the app: the server may still have them' },
    offer: 'Look on your server',
    signs: ['restore chats', 'restore backup'],
    sure: ['= restore chats backup device sets backward'],
    isSure: (_, clause) => says(clause, 'chats'),
    // It only shows the offer.
    asks: true,
    isOwnAnswer: true,
    async act(_, chat) {
      const isOffered = await late.offerOnceMore?.()
      return settingsSays(chat)(isOffered ? 'kept' : isOffered === false ? 'nothingKept' : 'unreachable')
    },
  },
]
