import type { IconName } from '#kit/icons'
import type { Markup } from '#kit/markup'

/**
 * Settings are this table. A room brings its rows in a file `screens.ts` of its own, which the page takes up by itself;
 * nothing in `settings` changes. That file is part of the start, so it stays small: what a screen shows is loaded when
 * the screen is first opened.
 *
 *   // src/memory/screens.ts
 *   addSettings({
 *     id: 'settings-memory',
 *     title: 'Memory',
 *     about: 'What Vexora knows about you',
 *     icon: 'memory',
 *     group: 'stuff',
 *     value: () => `${state.facts.length} facts`,
 *     load: () => import('#memory/memory-screen'),
 *   })
 *
 *   // src/memory/memory-screen.ts: the same markup serves a phone and a desk
 *   export function draw(): Markup {
 *     const facts = state.facts.map((fact) => actionRow({ title: fact, press: 'forget', id: fact, value: 'Forget' }))
 *     return html`
 *       ${settingGroup('Facts', facts, 'A model is told those that its question needs.')}
 *       ${settingGroup('Learning', [switchRow({ title: 'Learn from chats', name: 'learns', on: state.learns })])}
 *     `
 *   }
 *
 *   export const presses = { forget: (fact: string) => forgetFact(fact) }
 *   export const changes = { learns: (value: string) => setLearning(value === 'on') }
 *
 * The screen is drawn again by itself after each press, after each `save()`, and after `repaint()` (`#core/shows`), which
 * tells of what isn't saved. Only what is different is touched.
 * `late.openSettingsScreen76?.('settings-memory')` opens it from anywhere. The pieces to draw with are in
 * `#kit/setting-rows`; `settings/appearance-screen.ts` is a short screen to look at.
 */
export function addSettings(...added: Setting[]): void {
  for (const row of added) rows.set(row.id, row)
}

export type Setting = ScreenRow | ControlRow

/** In their order. */
export const settingGroups = {
  you: 'App',
  assistant: 'Vexora',
  connections: 'Connections',
  stuff: 'Chats & data',
  about: 'About',
  reset: 'Reset',
} as const

export type SettingGroup = keyof typeof settingGroups

interface Row {
  title: string
  icon: IconName
  /** A line below the title. */
  about?: string
  /** Smaller ones stand higher. Rows without a place follow, in the order of their titles. */
  place?: number
  /** What is set now, at the end of the row. */
  value?(): string
  /** The id of the element in which it stands, for those who look it up. */
  valueId?: string
  /** Further words by which the search finds it, as in "dark light colour". */
  words?: string
  /** While it answers false, the row isn't there. */
  isShown?(): boolean
}

/** A row that leads to a screen. */
export interface ScreenRow extends Row {
  /** The id of the screen's element, by which it is opened. */
  id: string
  /** Without a group no row leads to it: other screens do. */
  group?: SettingGroup
  /** The id of its row on a phone. */
  row?: string
  /** The id of its back button. */
  back?: string
  /** The ids of its title and of its content, where others look for them. */
  titleId?: string
  bodyId?: string
  /** The screen to which that leads, when it isn't the list of settings. */
  under?: string
  /** The name of its panel on a desk; else it is its id. */
  panel?: string
  /** It is a place of its own, to which the rail and the phone's bar lead under this name, so no list has it. */
  section?: string | undefined
  /** Its file. */
  load(): Promise<ScreenView>
}

/** A row that does something where it stands: one of `press`, `toggle` and `choice`. On a desk it stands in "General". */
export interface ControlRow extends Row {
  id: string
  group: SettingGroup
  isDanger?: true
  /** Its press opens something else: it ends in an arrow. */
  leads?: true
  press?(): unknown
  toggle?: { isOn(): boolean; set(on: boolean): unknown }
  choice?: { options: readonly (readonly [value: string, name: string])[]; get(): string; set(value: string): unknown }
}

/** What the file of a screen exports. */
export interface ScreenView {
  /** All that it shows, from what is known now. */
  draw(): Markup | readonly Markup[]
  /** For a screen that is named after what it shows. */
  title?(): string
  /** By the name in `data-press`, or in `data-submit` of a form. They are given what stands in `data-id`. */
  presses?: Record<string, (id: string, element: HTMLElement) => unknown>
  /** By the `name` of a field that has been filled in. A switch gives "on" or nothing. */
  changes?: Record<string, (value: string, field: HTMLElement) => unknown>
  /** By the `name` of a field, at each key or move: for a search, or a slider whose effect is seen at once. */
  inputs?: Record<string, (value: string, field: HTMLElement) => unknown>
  /** Each time it has come into view, drawn from what is known: the place to ask a server for news. */
  opened?(body: HTMLElement): unknown
  /** Back on a phone: closes what is open within it, such as a list. False when nothing was. */
  back?(): boolean
  /** Each time it goes out of view: ends what runs for it alone. */
  closed?(): void
}

const rows = new Map<string, Setting>()

export function settingNamed(id: string): Setting | undefined {
  return rows.get(id)
}

export function isScreen(row: Setting | undefined): row is ScreenRow {
  return row !== undefined && 'load' in row
}

/** Those that are there now, in their order. */
export function settingsIn(group: SettingGroup): Setting[] {
  const last = Number.POSITIVE_INFINITY
  const placeOf = ({ place = last }: Setting) => place
  return Array.from(rows.values())
    .filter((row) => row.group === group && row.isShown?.() !== false)
    .sort((one, other) =>
      placeOf(one) === placeOf(other) ? one.title.localeCompare(other.title) : placeOf(one) - placeOf(other),
    )
}

/** Every row that is there now. */
export function allSettings(): Setting[] {
  return (Object.keys(settingGroups) as SettingGroup[]).flatMap(settingsIn)
}

/** What a screen leads to, in the order of their titles. */
export function screensUnder(id: string): ScreenRow[] {
  return allScreens()
    .filter(({ under }) => under === id)
    .sort((one, other) => one.title.localeCompare(other.title))
}

/** Screens that stand in no list and that one may look for all the same. */
export function screensElsewhere(): ScreenRow[] {
  return allScreens().filter(({ group, about }) => !group && about)
}

export function screenOfSection(section: string): ScreenRow | undefined {
  return allScreens().find((screen) => screen.section === section)
}

/** For links: "settings-tasks104" is called "tasks". */
export const linkNameOf = ({ id }: Pick<Setting, 'id'>): string => id.replace(/^settings-|\d+/g, '').toLowerCase()

export function settingCalled(name: string): Setting | undefined {
  return Array.from(rows.values()).find((row) => linkNameOf(row) === name.toLowerCase())
}

export function allScreens(): ScreenRow[] {
  return Array.from(rows.values()).filter(isScreen)
}
