/*
 * Adds to the settings table the rows that need no screen of their own. A row describes itself:
 * where it stands, words to find it by, and either a choice, a toggle or something to do when
 * pressed. Values and conditions are mostly functions, so they follow the state whenever the table
 * asks for them. The larger actions are imported when a row is pressed, and they ask the user
 * themselves where a question is needed.
 */
import { syncState76 } from '#core/backup'
import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { chooseFile } from '#kit/choose-file'
import { notify20 } from '#kit/notices'
import { byId } from '#kit/page'
import { isWide } from '#kit/screen-size'
import { addSettings } from '#kit/settings-table'
import { RELAY65 } from '#relay/deployment'
import { nodeBase76, state as relay, setNodeOverride129 } from '#relay/nodes'
import { agoInWords } from '#rules/records/devices'
import { updatesEnabledGet131, updatesEnabledSet131 } from '#settings/backup/file'
import { answers } from '#settings/last-checks'

/**
 * Each part is a code and a name. The first has nothing before its equals sign, so the device's
 * language is stored as an empty code.
 */
const languages =
  `=Device language,en=English,sw=Swahili,fr=French,es=Spanish,de=German,zh=Chinese,ja=Japanese,ko=Korean,ar=Arabic,hi=Hindi,pt=Portuguese,it=Italian,nl=Dutch,ru=Russian`
    .split(',')
    .map((language) => language.split('=') as [string, string])

/**
 * Loaded at the first press; later calls get the same module again.
 */
const chatData = () => import('#settings/clear-and-sign-out')
const transfer = () => import('#settings/backup/chats-only')
const json = '.json,application/json'

/** What needs no screen of its own. */
addSettings(
  {
    id: 'translationLanguageRow76',
    title: 'Translation language',
    about: 'Into which “Translate” turns an answer',
    icon: 'translate',
    group: 'you',
    place: 5,
    choice: { options: languages, get: () => state.translationLanguage76, set: setTranslationLanguage },
  },
  {
    id: 'nodeOverrideRow129',
    title: 'Relay / node',
    about: 'Which relay answers chat turns',
    icon: 'web',
    group: 'assistant',
    place: 30,
    words: 'server fleet',
    // With the relay alone there is nothing to choose between, so the row stays away.
    isShown: () => otherNodes().length > 0,
    choice: {
      // A getter, as the list of nodes can change after this table has been filled; a plain array
      // would keep the nodes of the start.
      get options() {
        const nodes = otherNodes().map((node): [string, string] => [node, node.replace(/^https?:\/\//, '')])
        return [['auto', 'Auto'], ...nodes, ['worker', 'Worker only']] as const
      },
      // An empty choice counts as automatic, so that one of the options is always selected.
      get: () => state.nodeOverride129 || 'auto',
      set(choice) {
        // The choice goes to two places: the state, which is saved for the next start, and the
        // relay's own module, which is told at once.
        state.nodeOverride129 = choice
        setNodeOverride129(choice)
        save()
      },
    },
  },
  {
    id: 'historyRow',
    title: 'Chats',
    icon: 'chat',
    group: 'stuff',
    place: 0,
    words: 'history',
    // On a desk they stand beside the conversation all the time.
    isShown: () => !isWide(),
    press: showChats,
  },
  {
    id: 'exportRow',
    title: 'Export chats',
    about: 'All chats and what Vexora remembers, to be added to those of another device',
    icon: 'download',
    group: 'stuff',
    place: 80,
    words: 'backup save transfer move',
    // Chats and memory only, which the other device adds to its own. The full backup further down
    // is another module and another kind of file.
    press: async () => (await transfer()).exportChats76(),
  },
  {
    id: 'importChatsRow76',
    title: 'Import chats or memory',
    about: 'Adds them to what is here',
    icon: 'import',
    group: 'stuff',
    place: 81,
    words: 'restore transfer move data',
    async press() {
      // Without a chosen file nothing is loaded and nothing happens.
      const file = await chooseFile(json)
      if (file) await (await transfer()).importTransferFile(file)
    },
  },
  {
    id: 'copyChatRow64',
    title: 'Copy current chat',
    icon: 'copy',
    group: 'stuff',
    place: 82,
    press: async () => (await chatData()).copyCurrentChat64(),
  },
  {
    id: 'revokeSharesRow76',
    title: 'Revoke share links for this chat',
    icon: 'link',
    group: 'stuff',
    place: 83,
    press: async () => (await chatData()).revokeShareLinks76(),
  },
  {
    id: 'serviceStatusRow76',
    title: 'Service status',
    icon: 'web',
    group: 'about',
    place: 10,
    // The result of the latest check, which the service status leaves in `answers`.
    value: () => answers.services,
    valueId: 'serviceStatusSummary76',
    words: 'connection relay node online',
    press: async () => (await import('#settings/service-status')).openServiceStatus(),
  },
  {
    id: 'problemReportRow76',
    title: 'Report a problem',
    icon: 'warning',
    group: 'about',
    place: 11,
    words: 'bug feedback help',
    // The dialog is loaded only now, as few visits to the settings need it.
    press: async () => (await import('#settings/problem-report')).openProblemReport(),
  },
  {
    id: 'updatesRow',
    title: 'App updates',
    icon: 'retry',
    group: 'about',
    place: 12,
    // Until a check has left its answer, the row invites to one.
    value: () => answers.updates || 'Check now',
    words: 'version new newer',
    // Does nothing as long as no part of the app has registered this function.
    press: () => late.checkAppUpdates76?.(false),
  },
  {
    id: 'updatesToggle131Row',
    title: 'Check for updates automatically',
    icon: 'bell',
    group: 'about',
    place: 13,
    toggle: { isOn: updatesEnabledGet131, set: updatesEnabledSet131 },
  },
  {
    id: 'exportSettings131Row',
    title: 'Back up everything',
    about: 'Chats, goals, notes, tasks, reminders and settings, in one file',
    icon: 'download',
    group: 'stuff',
    place: 84,
    value: copyOnServer,
    words: 'backup save export data move transfer take bring new phone device computer',
    // Everything in one file, to be put back by the row below.
    press: async () => (await import('#settings/backup/backup')).exportBackup(),
  },
  {
    id: 'importSettings131Row',
    title: 'Restore a backup',
    about: 'Puts everything in it in place of what is on this device',
    icon: 'import',
    group: 'stuff',
    place: 85,
    words: 'restore backup import load data',
    async press() {
      // The file picker opens first, and the module is loaded only if a file was chosen.
      const file = await chooseFile(json)
      if (file) await (await import('#settings/backup/backup')).importBackup(file)
    },
  },
  {
    id: 'heldBackRow',
    title: 'Words from a file',
    about: 'Instructions and facts that aren’t in use until you say that they are yours',
    icon: 'warning',
    group: 'stuff',
    place: 86,
    words: 'backup import memory persona',
    // The row is there only as long as something waits for the user's answer.
    isShown: () => Object.keys(state.heldBack).length > 0,
    press: async () => (await import('#settings/backup/whose-words')).answerHeld(),
  },
  {
    id: 'clearChatsRow',
    title: 'Clear all chats',
    icon: 'delete',
    group: 'reset',
    place: 0,
    isDanger: true,
    words: 'delete remove history',
    // Pressing deletes nothing yet: the function called here asks first, and says how many chats
    // it is about.
    press: async () => (await chatData()).clearAllChats76(),
  },
  {
    id: 'resetRow',
    title: 'Reset Vexora',
    about: 'Back to defaults, without chats and memory',
    icon: 'undo',
    group: 'reset',
    place: 1,
    isDanger: true,
    words: 'delete all data account wipe',
    // As with clearing, the question comes from the function that is called.
    press: async () => (await import('#settings/reset')).askToReset(),
  },
  {
    id: 'signOutRow',
    title: 'Ask who is here',
    about: 'At the next start, for another name. Nothing is deleted',
    icon: 'user',
    group: 'reset',
    place: 2,
    words: 'log sign out profile',
    press: async () => (await chatData()).signOut76(),
  },
)

/**
 * Addresses are brought into their base form before they are compared, so that a node that is the
 * relay itself isn't offered a second time beside "Worker only".
 */
function otherNodes(): string[] {
  return relay.cfg.nodes.map(nodeBase76).filter((node) => node !== RELAY65)
}

function setTranslationLanguage(code: string): void {
  state.translationLanguage76 = code
  // The notice comes only if saving worked; otherwise this function says nothing.
  if (save()) notify20('action', 'Translation language updated.')
}

function showChats(): void {
  // The settings are closed first, so that the list of chats doesn't open while they are still up.
  late.closeSettings76?.()
  byId('sidebar').classList.add('open')
}

/** Whoever asks whether anything is backed up is told of the copy that is made by itself. */
function copyOnServer(): string {
  // No time means that no copy has got through yet.
  const { passedAt } = syncState76()
  return passedAt ? `Server copy: ${agoInWords(passedAt, Date.now())}` : 'No server copy yet'
}
