import { appNames } from '#rules/app-names'

/**
 * What people ask an assistant to do. A room that does one of these says so with `nowDoes`; until then every model hears
 * that it can't be done, or it would gladly claim that it was.
 */
const deeds = {
  reminders: 'set reminders, alarms or timers',
  search: 'search the web for news, weather or prices',
  pages: 'open web pages',
  pictures: 'make pictures',
  videos: 'make videos',
  sound: 'make music or other sound',
  files: 'make files such as PDFs',
  documents: 'make new Word, Excel or PowerPoint files',
  commands: 'run code',
  messages: 'send messages or call anyone',
  accounts: `read mail, or look into any other account of the user, before they connect it in Settings → ${appNames.services}`,
  errands: 'book, order or pay',
  records: 'keep lists or notes',
  calendars: 'enter anything into a calendar',
  devices: 'control devices or apps',
}

/**
 * That no whole app can be built needs no mention: an answer may well hold one. `services` is to change something in a
 * connected service, which nobody asks for before one is connected.
 */
export type Deed = keyof typeof deeds | 'apps' | 'browser' | 'services'

const doers = new Map<Deed, { isReady(): boolean; how: string }>()

/**
 * `isReady` is asked for each answer: a room may want a connection or a key. `how` is a short sentence for models, where
 * they'd otherwise claim to do it themselves instead of telling the user how to get it.
 */
export function nowDoes(deed: Deed, isReady: () => boolean = () => true, how = ''): void {
  doers.set(deed, { isReady, how })
}

export function isAble(deed: Deed): boolean {
  return doers.get(deed)?.isReady() ?? false
}

/** Every road to a model carries this. It names no words to look for, so it holds in every language. */
export function limitsLine(isTemporary: boolean = false): string {
  const missing = Object.entries(deeds).flatMap(([deed, what]) => (isAble(deed as Deed) ? [] : [what]))
  const ways = Array.from(doers.values(), ({ isReady, how }) => how && isReady() && how)
  return [
    missing.length > 0 &&
      `You can only answer in words here, or with a tool that you are given. You cannot ${missing.join('; ')}. Asked for it, in whatever language, write its block. Without one, say first that you cannot do it here, then help with words.`,
    ...ways,
    'Nothing but what results here show has been done for this message: never say or imply that something was done, or will be.',
    isTemporary
      ? 'Nothing of this temporary chat is remembered later.'
      : 'Only the memory works by itself: after this answer the app keeps, corrects or forgets what the user says of themselves, never passwords.',
  ]
    .filter(Boolean)
    .join(' ')
}
