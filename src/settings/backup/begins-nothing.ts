import { AGENTS129 } from '#agents/built-in'
import { settleRestored } from '#chats/sharing/settle-copy'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { fields, type State, state } from '#core/state'
import { allThere } from '#memory/of-others'
import { onlyMadeHere } from '#relay/made-file'
import { pagesHere } from '#relay/pages-here'
import { isRecord, listOf, recordOf } from '#rules/record'
import { normDeviceData150 } from '#rules/records/device-data'
import { emptyFeed } from '#rules/records/life-records'
import { asLine, textOf } from '#rules/text'
import { validateProvidersConfig20 } from '#rules/wire/provider-routes'
import { HOOK_EVENTS147, normHook147 } from '#schedule/when-then-rules'
import type { Instructing } from '#settings/backup/held-back'
import { keepOwnRules, withoutAllowed } from '#settings/backup/own-rules'
import { statusOf } from '#studio/read-runs'
import type { RunRecord } from '#studio/types'

/** What comes back as it was: nothing of it does, sends or permits anything by itself, or tells a model to. */
type Kept =
  | 'activePersona20'
  | 'tone20'
  | 'singleModel76'
  | 'browserProfile77'
  | 'browserProfiles107'
  | 'agentStatus'
  | 'currentChatId'
  | 'factMeta72'
  | 'studyShelf91'
  | 'tracked104'
  | 'library105'
  | 'ideas105'
  | 'meetings105'
  | 'customKeySaved85'
  | 'customKeySavedAt85'
  | 'nodeOverride129'
  | 'widgets104'
  | 'watches105'
  | 'autoReplyRules127'
  | 'perms105'
  | 'textSize76'
  | 'layout76'
  | 'translationLanguage76'
  | 'heldBack'
  | 'signedOut76'
  | 'onboarded20'
  | 'nav105'
  | 'genPrompt139'
  | 'genActive139'
  | 'genSettings134'
  | 'genMedia135'
  | 'voice76'
  | 'speechLanguage117'
  | 'transcribeChunk117'
  | 'transcribeRoute117'
  | 'speakDeliveries117'

type Settle<Name extends keyof State> = (value: State[Name], isOwn: boolean) => State[Name]
/** What instructs waits for the user as a whole, and some of it does something as well. */
type Settled = { readonly [Name in Exclude<keyof State, Kept | Instructing>]: Settle<Name> } & {
  readonly [Name in Instructing]?: Settle<Name>
}

/**
 * Restoring brings back what was. It begins nothing and allows nothing: anybody may have written the file, and whoever has
 * made it themselves was asked on another day. Routines and all else with a time wait too, as `settings-lists` sees to.
 * Whoever saves something new says here or above what a file may bring of it.
 */
const settled: Settled = {
  chats: (chats, isOwn) =>
    Object.fromEntries(
      Object.values(chats)
        // The next start would end its deletion, and with it the links and pictures that it names.
        .filter(({ deletedAt }) => isOwn || !deletedAt)
        .map((chat) => {
          // Under such names lies what paired devices tell each other, and a chat would take its place there. Others, as
          // "constructor", are found among the chats also when none is called so.
          const id = chat.id in Object.prototype ? `c_${chat.id}` : chat.id.replace(/^__/, 'c_')
          return [id, settleRestored({ ...chat, id }, isOwn)]
        }),
    ),
  jobShelf20: (records, isOwn) =>
    isOwn ? records : records.map((one) => ({ ...one, ...pagesHere(one.id, one), mayReach: undefined })),
  // Each device lists itself, and results go to none that the user hasn't chosen here.
  devices150: (devices, isOwn) => (isOwn ? devices : state.devices150),
  // What was on its way to the public, or back from there, would go on by itself.
  podcastCatalog117: (catalogue, isOwn) => {
    for (const series of isOwn ? [] : catalogue.series) {
      keepOwnCover(series)
      if (recordOf(series.move117).status === 'moving') delete series.move117
      for (const episode of listOf(series.episodes).map(recordOf)) {
        keepOwnCover(episode)
        delete episode.removal117
      }
    }
    return catalogue
  },
  connectors76: (all, isOwn) => {
    for (const connector of Object.values(all)) delete connector.alwaysAllow
    return isOwn ? all : knownOf(all)
  },
  // Documents name their author, and each browser is asked for notifications by itself.
  displayName176: (name, isOwn) => (isOwn ? name : state.displayName176 || name),
  pushEnabled153: () => state.pushEnabled153,
  customEndpoint85: (address, isOwn) => (isOwn || URL.canParse(address) ? address : ''),
  // A copy of what stands in the user's account. By it "Ben" has an address, so a file may not bring another one.
  deviceData150: (data, isOwn) => (isOwn ? data : normDeviceData150(null)),
  // No space has a list of its own of them, whose names would be told beside the user's own instructions.
  channels76: (channels) => {
    for (const channel of Object.values(channels)) Reflect.deleteProperty(channel, 'projects')
    return channels
  },
  projects: (projects) => {
    for (const project of Object.values(projects).filter(isRecord)) {
      Reflect.deleteProperty(project, 'projects')
      if (project.name) project.name = asLine(textOf(project.name))
    }
    return projects
  },
  // What the app has written itself, or tells of its own work, is nobody else's to bring.
  goals104: ({ list }, isOwn) => ({
    list: isOwn ? list : list.map((goal) => ({ ...goal, briefings: [], reflection: '' })),
  }),
  notes74: (notes, isOwn) => (isOwn ? notes : notes.map((note) => ({ ...note, summary: '' }))),
  runs105: ({ list }, isOwn) => ({ list: isOwn ? list : [] }),
  // Whoever says that all of it is theirs has not read what is looked for each day, nor what is suggested in the app's own words. Both are
  // worked out anew.
  feed104: (feed, isOwn) => (isOwn ? feed : { ...feed, searches: emptyFeed().searches, queue: [] }),
  r6PermRules20: withoutAllowed,
  r6Agents20: (agents) => agents.map(boundAgent),
  // One with the id of an agent of the app's own would answer in its place in every chat.
  teamAgents129: (agents) => agents.filter(({ id }) => !AGENTS129.some((own) => own.id === id)).map(boundAgent),
  approvals105: () => ({ list: [] }),
  hooks147: (hooks, isOwn) => ({
    ...hooks,
    logs: isOwn ? hooks.logs : [],
    // Of what happens in no version that is known here, nobody could show the rule.
    list: hooks.list
      .filter(({ event }) => Object.hasOwn(HOOK_EVENTS147, event))
      .map(normHook147)
      .map((hook) => (hook.action === 'run-task' ? { ...hook, enabled: false } : hook)),
  }),
  genRuns136: ({ list }, isOwn) => ({ list: list.map((run) => canceled(isOwn ? run : withOwnPictures(run))) }),
  // Where a route leads is said here, and each model is told what its own is called.
  providersConfig20: (chosen, isOwn) =>
    isOwn ? chosen : validateProvidersConfig20({ ...chosen, routes: state.providersConfig20?.routes }),
  // Who gets errands in the user's own browser, and whether holes are mended, is nobody else's to say.
  myChromeExtId19: (id, isOwn) => (isOwn ? id : state.myChromeExtId19),
  updatesEnabled131: (isOn, isOwn) => (isOwn ? isOn : state.updatesEnabled131),
  r6SubagentJobs20: () => [],
  r6OutboxRows20: () => [],
  // Anybody may have written the notes of a file, and a model that is told of one takes no orders from it.
  keptOfOthers: (names, isOwn) => (isOwn ? names : [allThere]),
  hasFileOfOthers: (isSo, isOwn) => isSo || !isOwn,
}

/** Each model is told which accounts there are and what they permit: in words of the app, and not of a file. */
function knownOf(all: State['connectors76']): State['connectors76'] {
  const known = new Map(CONNECTOR_CATALOG76.flatMap(({ items }) => items).map(({ id, perms }) => [id, perms]))
  const kept = Object.entries(all).flatMap(([id, connector]) => {
    // The list of the user's own, of which no model is told.
    if (id === 'custom') return Array.isArray(connector) ? [[id, connector] as const] : []
    const labels = known.get(id)
    if (!labels) return []
    const { email = '', scopeLevel, perms = {}, ...others } = connector
    const permitted = Object.entries(perms).filter(([label]) => labels.includes(label))
    const own = {
      ...(/^[^\s@]+@[\w.-]+$/.test(email) && { email }),
      ...(['read', 'write'].includes(scopeLevel ?? '') && { scopeLevel }),
      ...(permitted.length > 0 && { perms: Object.fromEntries(permitted) }),
    }
    return [[id, { ...others, ...own }] as const]
  })
  return Object.fromEntries(kept) as State['connectors76']
}

/** Changes what a file holds before it becomes the saved state. `isOwn` when this device has made it. */
export function settleBackup(data: Record<string, unknown>, isOwn = false): void {
  // Former versions didn't note whose words they are, and a file with reminders alone has words as well.
  data.keptOfOthers ??= []
  data.hasFileOfOthers ??= false
  // A model that was chosen once, and answers nothing any more, is not worth a question.
  if (data.singleModel76 === false && !isOwn) delete data.preferredModel76
  for (const name of Object.keys(settled) as (keyof Settled)[]) settleField(name, data, isOwn)
  keepOwnRules(data)
}

function settleField<Name extends keyof Settled>(name: Name, data: Record<string, unknown>, isOwn: boolean): void {
  const { stored = name, read } = fields[name]
  if (!Object.hasOwn(data, stored)) return
  const value = read(data[stored])
  // What can't be read is passed over by the next start, too.
  if (value === undefined) delete data[stored]
  else data[stored] = (settled[name] as (value: unknown, isOwn: boolean) => unknown)(value, isOwn)
}

const withOwnPictures = (run: RunRecord): RunRecord => ({
  ...run,
  rows: run.rows.map((row) => ({ ...row, url: onlyMadeHere(row.url) })),
})

function keepOwnCover(of: { cover?: unknown }): void {
  if (of.cover) of.cover = onlyMadeHere(textOf(of.cover)) || null
}

/** The next start would order the pictures once more. */
function canceled(run: RunRecord): RunRecord {
  const rows = run.rows.map((row) => (row.status === 'running' ? { ...row, status: 'canceled' as const } : row))
  return { ...run, rows, status: statusOf(rows) }
}

function boundAgent<Agent extends object>(agent: Agent): Agent {
  return 'permissions' in agent ? { ...agent, permissions: withoutAllowed(listOf(agent.permissions)) } : agent
}
