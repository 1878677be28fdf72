/*
 * Offers a table of fixed commands, and behind them the rows of Settings, as things the palette
 * can open. The list is built anew on each call: every command's `act` is asked for the function
 * to run, and a falsy answer leaves that command out. What is offered therefore follows what
 * `late`, the settings table and the models' abilities hold at that moment.
 */
import { writeInComposer } from '#chats/writing/composer'
import { late } from '#core/late'
import { allSettings, isScreen, screensElsewhere, settingNamed } from '#kit/settings-table'
import { isAble } from '#models/abilities'
import { openFind103 } from '#shell/find-in-chat'
import { startNewChat } from '#shell/new-chat'
import { openTab105 } from '#shell/sections'
import { isSkill } from '#tools/skill-names'

type Act = () => unknown

interface Command {
  title: string
  detail: string
  /** What it does; nothing until that is built, and then it isn't offered. */
  act(): Act | null | undefined | false
}

/**
 * An `act` runs whenever the list is built, so it may only look things up and return a function.
 * Work done directly in it would happen while the user is still typing.
 */
const commands: Command[] = [
  { title: 'New chat', detail: 'Start a fresh conversation', act: () => startNewChat },
  { title: 'Open Settings', detail: 'Settings and connected services', act: () => late.openSettings76 },
  {
    title: 'Open Memory',
    detail: 'What Vexora remembers about you',
    act: () => onScreen('settings-memory', () => void late.showMemoryTab?.('facts')),
  },
  {
    title: 'Open Study notes',
    detail: 'Your course notes shelf',
    act: () => onScreen('settings-study76'),
  },
  {
    title: 'Open Activity',
    detail: 'What ran while you were away',
    act: () => onScreen('settings-memory', () => void late.showMemoryTab?.('activity')),
  },
  {
    title: 'Open finished builds',
    detail: 'Your saved builds',
    // The Settings row only decides whether this is offered; choosing it opens the library tab.
    act: () => settingNamed('settings-library105') && (() => openTab105('library')),
  },
  { title: 'Export chats', detail: 'To be added on another device', act: () => late.exportChats76 },
  { title: 'Import chats', detail: 'Bring chats in from a file', act: () => pressOf('importChatsRow76') },
  { title: 'Make a picture', detail: '/image, and what it shows', act: () => isAble('pictures') && write('image') },
  { title: 'Make a video', detail: '/video, and what it shows', act: () => isAble('videos') && write('video') },
  { title: 'Run a command', detail: '/run-script, and the command behind it', act: () => begin('run-script') },
  { title: 'Read a page', detail: '/fetch-page, and its address behind it', act: () => begin('fetch-page') },
  { title: 'Write a file of the build', detail: '/write-file, its path and its text', act: () => begin('write-file') },
  { title: 'Show Markdown as a document', detail: '/render-doc, and the text', act: () => begin('render-doc') },
  { title: 'Search this chat', detail: 'Finds words in what was said here', act: () => openFind103 },
]

/** A skill waits in the composer for what it is to work on. */
function begin(skill: string): Act | null {
  return isSkill(skill) ? write(skill) : null
}

/**
 * The space at the end lets the user type on at once: `write('image')` gives "/image ". The table
 * above can name this constant before it is set, because its acts run only later.
 */
const write = (command: string) => () => writeInComposer(`/${command} `, 'typed')

interface BuiltCommand {
  title: string
  detail: string
  /** Further ones by which it is found. */
  words?: string | undefined
  open: Act
}

export function builtCommands(): BuiltCommand[] {
  const built = commands.flatMap(({ title, detail, act }) => {
    const open = act()
    return open ? [{ title, detail, open: () => open() }] : []
  })
  // "Open Memory" is noted as "Memory", so a setting with exactly that title isn't listed a second
  // time.
  const known = new Set(built.map(({ title }) => title.replace(/^Open /, '')))
  return [...built, ...everySetting().filter(({ title }) => !known.has(title))]
}

/** Whoever knows the name of a setting needn't know where it stands. */
function everySetting(): BuiltCommand[] {
  return [...allSettings(), ...screensElsewhere()].flatMap((row) => {
    // A screen is opened inside Settings, while any other row does its own `press`. A row with
    // neither is dropped.
    const open = isScreen(row) ? () => openInSettings(row.id) : row.press
    return open ? [{ title: row.title, detail: row.about ?? 'Settings', words: row.words, open }] : []
  })
}

function openInSettings(id: string): void {
  late.openSettings76?.()
  late.openSettingsScreen76?.(id)
}

function onScreen(id: string, draw?: () => void): Act | null {
  // The opener is taken when the list is built. If it or the setting is missing, null withdraws
  // the command.
  const { openSettingsScreen76: open } = late
  if (!open || !settingNamed(id)) return null
  return () => {
    open(id)
    draw?.()
  }
}

/** What a row of Settings does where it stands. */
function pressOf(id: string): Act | undefined {
  const row = settingNamed(id)
  // A screen has nothing to press, so the command that asked for it isn't offered.
  return isScreen(row) ? undefined : row?.press
}
