/*
 * Sentences as users say them, in several languages, are checked against the wishes of the app.
 * Some tests go through `read`, which sorts wishes into sure and likely ones. Others pick a wish
 * by name and call its own checks and `act` with `sought` or `what`, the values a model would
 * otherwise fill in. The table tests of `placesFor` cover the lookup that the `setting` wish rests
 * on. `state` and `late` are shared by the whole file, so tests that depend on stored values call
 * `freshState` first. The imports without names are there for what their modules do on loading.
 */
import { expect, test, vi } from 'vitest'
import { emptyJob } from '#builder/job/job-record'
import '#chats/offers'
import { writeDevice } from '#core/device-store'
import { late } from '#core/late'
import { state } from '#core/state'
import { downloadText } from '#files/downloads'
import { placesFor } from '#settings/places'
import { wishes } from '#settings/wishes'
import '#agents/screens'
import '#assistant/screens'
import '#connectors/screens'
import '#schedule/screens'
import '#settings/screens'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

// Vitest lifts this above the imports, so the backup code gets the mocked `downloadText` as well.
// No file is made, and the tests can look at the calls.
vi.mock('#files/downloads')

/**
 * Only the sure wishes count here. One that is merely likely is dropped, so an empty list doesn't
 * mean that a sentence leads nowhere.
 */
const ordered = (text: string) => read(text).sure.map(({ wish }) => wish.name)

test.each([
  'Restore my old chats',
  'Can you bring back my old chats?',
  'Please restore my old chats from the server',
  'Stell meine alten Chats wieder her',
  'Hol meine alten Chats zurück',
  'Kannst du meine alten Chats wiederherstellen?',
  'Restaure mes anciens chats',
  'Récupère mes anciennes conversations',
  'Restaura mis chats antiguos',
  'Recupera le mie vecchie chat',
  'Recupere minhas conversas antigas',
  '恢复我以前的聊天',
])('“%s” leads to what the server keeps', (text) => {
  // The whole list is compared, so a second wish that is sure of the same sentence fails this too.
  expect(ordered(text)).toEqual(['restore'])
})

// Each of these shares a word or a pattern with the list above but lacks something: the chats, the
// order, or both. "Hol mich … ab" has the verb of "Hol meine alten Chats zurück", and in the last
// one a file is wanted, with the chats only as the place where it lies.
test.each([
  'How do I restore an old chair?',
  'Restore my old photos',
  "Don't restore my old chats",
  'Did you restore my old chats?',
  'Hol mich morgen um acht ab',
  'My old chats are gone, and I could restore them',
  'Récupère le fichier dans mes conversations avec Zoé',
])('“%s” does not', (text) => {
  // Weaker than an empty list on purpose of the check: another wish may well be sure of the
  // sentence.
  expect(ordered(text)).not.toContain('restore')
})

// When something is to be made so, `isSure` of `look` accepts only a text size: "larger" matches a
// step and no theme word. A theme word in the same place would be turned down.
test.each([
  ...['make the text larger', 'make the font smaller please', 'Mach die Schrift größer', 'haz la letra más grande'],
])('“%s” is said of the app', (text) => {
  expect(ordered(text)).toEqual(['look'])
})

// A size or a colour is not enough. Once a header, a picture or another program is named, the
// words are about that and must leave the app as it is.
test.each([
  ...[
    'make the text larger in the header',
    'make the background of the picture blue',
    'How do I make the text larger in Word?',
  ],
])('“%s” is not', (text) => {
  expect(ordered(text)).not.toContain('look')
})

// Two branches of `isSure` are covered. With a word for opening or showing, the clause has to be
// told as an order, and "Can you open …, please?" counts as one. The bare "settings" has no such
// word and passes because it says nothing else.
test.each([
  'Open the settings',
  'Open your settings',
  'settings',
  'Can you open the settings, please?',
  'Öffne die Einstellungen',
  'Zeig mir deine Einstellungen',
  'Abre los ajustes',
  'Ouvre les réglages',
  'Apri le impostazioni',
  'Abra as configurações',
  '打开设置',
])('“%s” opens those of the app', (text) => {
  expect(ordered(text)).toEqual(['setting'])
})

// These mention settings, or a question the app could answer about itself, but belong to another
// device, site or program, are negated, or only tell or ask of something. Opening the app's
// settings for them would be a wrong answer.
test.each([
  "Open my phone's settings",
  'Open the settings of my router',
  'Open the settings on github.com',
  'Open the Windows settings',
  "Don't open the settings",
  'Did you open the settings?',
  '设置吧',
  'My wife opened the settings',
  'What are the best camera settings for snow?',
  'Öffne die Einstellungen von meinem Router',
  'Öffne die Einstellungen vom Handy',
  'Ouvre les réglages de mon téléphone',
  'How do I report a bug to GitHub?',
  'Is there a newer version of Python?',
  'Where do I put my API key in Python?',
  'How do I set a picture as my home screen?',
])('“%s” opens none of the app', (text) => {
  expect(ordered(text)).not.toContain('setting')
})

// `isPossible` has the last word over what a model fills in. The third row shows that the message
// decides: "settings" as `sought` is accepted in the next test, yet here the phone in the sentence
// rules it out.
test.each([
  ["Open my phone's settings", 'phone settings'],
  ['Zeig mir die Einstellungen von meinem Handy', 'devices'],
  ['Ouvre les réglages de mon téléphone', 'settings'],
])('“%s” is none of it, whatever a model orders', (text, sought) => {
  expect(wishes.find(({ name }) => name === 'setting')!.isPossible!({ sought }, text)).toBe(false)
})

// "on my" and "auf meinem" match `onDevice`, which lifts the objection to a gadget word. "of my"
// or "von meinem" would not, as the device then owns the settings.
test.each(['Open settings on my iPad', 'Öffne die Einstellungen auf meinem Tablet'])(
  '“%s” may mean the app',
  (text) => {
    expect(wishes.find(({ name }) => name === 'setting')!.isPossible!({ sought: 'settings' }, text)).toBe(true)
  },
)

// Each row has the sentence, what is sought in English, and a part of the expected answer. "API
// key" is sought twice with two places: `placesFor` sees only what is sought, not the sentence,
// and `toContain` leaves room for further places in the same answer.
test.each([
  ['Something is broken here, I want to report a bug', 'report a bug', 'Report a problem'],
  ['Is there a newer version of you?', 'newer version', 'App updates'],
  ['Where do I put my API key?', 'API key', 'Models'],
  ['Donne-moi une clé API', 'API key', 'Advanced → Public API'],
  ['Was wartet gerade auf meine Zustimmung?', 'what waits for approval', 'Status'],
  ['How do I get you on my home screen?', 'home screen', 'Add to Home Screen'],
  ['¿Dónde están tus ajustes?', 'settings', 'vexora://settings'],
  ["I want a private chat that you don't keep", 'temporary private chat', 'Start a temporary chat'],
  ['Wo sind meine archivierten Chats?', 'archived chats', 'am Ende der Chatliste'],
  ['What keyboard shortcuts do you have?', 'keyboard shortcuts', 'Ctrl and /'],
  ['¿Puedes ver por mi cámara?', 'call with camera', '«Call»'],
  ['comment je mets cette appli sur mon téléphone ?', 'install on the phone', 'menu de ton navigateur'],
  ['can you keep a copy of my chats in a folder on my pc', 'Chat copies', '(vexora://selfchat)'],
  [
    'How do I find a word in this chat? Where is that in your settings?',
    'find a word in this conversation',
    '(vexora://find)',
  ],
])('“%s” is told its place', (text, sought, place) => {
  freshState()
  // The sentence has to be in the chat as well, since `act` gets no message and takes the language
  // and the last words of the user from there.
  const chat = savedChat('a', [text])
  const wish = wishes.find(({ name }) => name === 'setting')!
  // Likely is enough here, as these are questions and not plain orders. `toContain` compares by
  // identity, so `read` has to hand out the very object from `wishes`.
  expect(read(text, chat).likely).toContain(wish)
  // `isMeant` looks for a site, a program or a device in the sentence. None of these may count as
  // naming one, or the place would not be shown at once.
  expect(wish.isMeant!({ sought }, text, chat)).toBe(true)
  expect(wish.act!({ sought }, chat)).toContain(place)
})

// `sought` is the same in each row and `isMeant` ignores it, so the sentence alone makes the
// difference. Only the last one names something outside the app, GitHub.
test.each([
  ['new phone tomorrow, how do i take all of this with me', true],
  ['can I back this up?', true],
  ['I pay for a model already, can I use my own key here', true],
  ['How do I report a bug to GitHub?', false],
])('to show the place for “%s” needs no further question: %s', (text, isMeant) => {
  const wish = wishes.find(({ name }) => name === 'setting')!
  expect(wish.isMeant!({ sought: 'backup' }, text, savedChat('a', [text]))).toBe(isMeant)
})

// Titles are compared in full and in order. A new row in Settings that answers to one of these
// phrases, or a changed order, shows up here. An empty list means that no row fits, not that
// nothing is known: "language of the app" is found on the page instead.
test.each([
  ['suggested questions', []],
  ['language models', ['Models']],
  // That of the buttons can't be set: the page itself tells so.
  ['language of the app', []],
  ['language of translations', ['Translation language']],
  ['where to put an OpenRouter key', ['Models']],
  ['change my name', ['Profile', 'How Vexora answers', 'Ask who is here']],
  ['dark mode', ['Appearance']],
  ['where to get the approvals', ['Status']],
  ['permission to send mail', ['Connected services']],
  ['connectors', ['Connected services']],
  ['display name', ['Profile']],
  ['delete all my data', ['Reset Vexora']],
  ['import my data', ['Import chats or memory', 'Restore a backup']],
  ['export my data', ['Back up everything']],
  ['is my data backed up', ['Back up everything', 'Restore a backup']],
  ['token usage', ['Help & support', 'Limits']],
  ['how to turn off notifications', ['Reminders & routines']],
  ['use my Chrome', ['Devices']],
  ['notifications on my phone', ['Reminders & routines']],
  ['websites that may be opened without asking', ['Permissions']],
  ['what the assistant has cost this month', ['Limits']],
  ['what was done while I was away', ['Status']],
])('of “%s” Settings have %o', (sought, titles) => {
  expect(placesFor(sought).rows.map(({ title }) => title)).toEqual(titles)
})

// The spots are also the keys with which `act` fetches its sentences, so a renamed spot needs its
// text renamed with it.
test.each([
  ['delete several messages', 'at.message'],
  ['quote a sentence of an answer', 'at.quote'],
  ['send a photo', 'at.attach'],
  ['share from another app', 'at.attach'],
  ['messages without a connection', 'at.offline'],
  ['other chats', 'at.chats'],
  ['create a project called Garden', 'at.project'],
  ['make a voice note', 'at.voiceNote'],
  ['draw on a picture', 'at.annotate'],
  ['edit the code by hand', 'at.canvas'],
  ['send a message again', 'at.failed'],
  ['link that opens the app with a question typed in', 'at.link'],
  ['slash commands', 'at.shortcuts'],
  ['interface in German', 'at.language'],
  ['language of the app', 'at.language'],
  ['app language', 'at.language'],
  ['change the language to Chinese', 'at.language'],
  ['which agents there are', 'at.agent'],
  ['whether it costs anything', 'at.cost'],
  ['is it free', 'at.cost'],
  ['talking hands free', 'at.call'],
  ['hands-free', 'at.call'],
  ['stop learning about me', 'at.learning'],
  ['dictate messages', 'at.dictate'],
  ['microphone', 'at.dictate'],
  ['speech to text', 'at.dictate'],
  ['short cuts of the keyboard', 'at.shortcuts'],
])('“%s” stands on the page itself', (sought, spot) => {
  // Comparing the whole object keeps rows and controls out. `act` joins all it finds, so a stray
  // row would add a second place to the answer.
  expect(placesFor(sought)).toEqual({ rows: [], onPage: [spot], controls: [] })
})

test.each([
  ['whether you come along to my boat', 'Devices'],
  ['keyboard shortcuts', undefined],
  // No word of it tells its place.
  ['show what you did today', 'Status'],
  ['where to put an OpenAI key', 'Custom model'],
  ['Devices', undefined],
])('a model picks the place of “%s” where its words tell too little', (sought, title) => {
  const { unmet } = wishes.find(({ name }) => name === 'setting')!
  // `unmet` gives null when there is nothing to choose from. The empty object stands in for it, so
  // that `there` falls back to an empty list.
  const { there = [], meant } = unmet!({ sought }, sought) ?? {}
  expect(there.find((one) => one.title === title)?.title).toBe(title)
  // `meant` turns the title that was picked into the new `sought`. Looking that up must lead back
  // to the one row: "Devices" has to find Devices and nothing beside it.
  if (title) expect(placesFor(meant!([title]).sought!).rows.map((row) => row.title)).toEqual([title])
})

test('whatever can be done with a message is found by its name', () => {
  expect(placesFor('sources of an answer').controls).toEqual(['View sources'])
})

// `what` comes from the model and the sentence from the user, and the backup wish reads both.
// "this chat" gives the file of one talk, named after its title, while "all chats" and
// "everything" give the full backup.
test.each([
  ['Export this chat', 'this chat', 'vexora-chat-Soup.md'],
  ['Exporte cette discussion pour Anna', 'cette discussion', 'vexora-chat-Soup.md'],
  ['Back up all my chats', 'all chats', 'vexora-backup.json'],
  ['I get a new computer', 'everything', 'vexora-backup.json'],
])('“%s” hands over “%s” as %s', async (text, what, file) => {
  freshState()
  const chat = savedChat('a', [text], { title: 'Soup' })
  // The export of one talk is handed only the id, so the chat has to be found in the state under
  // it.
  state.chats.a = chat
  // The export is imported on demand and then awaited, so without this `await` the call would be
  // looked up too early.
  await wishes.find(({ name }) => name === 'backup')!.act!({ what }, chat)
  // The second argument is the file name. `lastCall` is the newest call, so those of earlier rows
  // don't matter.
  expect(vi.mocked(downloadText).mock.lastCall![1]).toBe(file)
})

// Either side can call for the setup. In the first two rows the model says "everything" and the
// user's own words overrule it. In the third the user mentions chats, which `isOfSetup` turns
// down, and `what` decides.
test.each([
  ['Export the setup of this workspace so my colleague can use the same one', 'everything'],
  ['Exportier die Einrichtung für meine Kollegin', 'everything'],
  ['Export it for Tom, without my chats', 'the setup alone, for others'],
])('“%s” makes no file with private chats, and says where there is one without', async (text, what) => {
  freshState()
  // The rows of the test before have called the mock, and those calls would count against the last
  // line.
  vi.mocked(downloadText).mockClear()
  const said = await wishes.find(({ name }) => name === 'backup')!.act!({ what }, savedChat('a', [text]))
  expect(said).toContain('vexora://teamfiles')
  expect(downloadText).not.toHaveBeenCalled()
})

// The drive is looked for in `what` and in the user's last message together. Here only the message
// names it, and the answer comes back before any export begins.
test('copies in a drive of one’s own are set up, and no file is handed over', async () => {
  const text = 'I want copies of my chats in my own dropbox'
  const { act } = wishes.find(({ name }) => name === 'backup')!
  expect(await act!({ what: 'copies of my chats' }, savedChat('a', [text]))).toContain('(vexora://selfchat)')
})

test('the files of an app are opened for whoever wants to edit them', async () => {
  // The build job is what makes the difference: without one, `act` only tells where the files can
  // be edited.
  const chat = savedChat('a', ['Let me edit the code myself'], { buildJob: emptyJob() })
  // True stands for files that were opened. With false, or with no such function, the answer falls
  // back to the place.
  late.openCanvas20 = vi.fn(async () => true)
  const { act } = wishes.find(({ name }) => name === 'setting')!
  expect(await act!({ sought: 'edit the code by hand' }, chat)).toContain('open beside the chat')
  expect(late.openCanvas20).toHaveBeenCalledWith(chat)
})

test.each([
  ['which model is in use', '“Auto” answers you here'],
  ['appearance', 'Appearance](vexora://appear) (now: System)'],
  ['devices', 'Devices](vexora://devices) (now: This device only)'],
  // There they are the same by themselves; a file that is exported has to be carried.
  ['get my chats on another phone', 'Devices](vexora://devices)'],
])('whoever asks for %s is told what it is, and where it stands', (sought, told) => {
  freshState()
  // No `await` is needed, as `act` of this wish gives plain text unless it opens the files of an
  // app being built.
  expect(wishes.find(({ name }) => name === 'setting')!.act!({ sought }, savedChat('a', ['Hi']))).toContain(told)
})

// The names are joined with commas and added only when the agents are what is sought. An agent
// without a name would be left out of the list.
test('whoever asks which agents there are hears the names of their own', async () => {
  freshState()
  state.teamAgents129 = [
    { id: 'a', name: 'Coach' },
    { id: 'b', name: 'Chef' },
  ]
  const { act } = wishes.find(({ name }) => name === 'setting')!
  expect(await act!({ sought: 'which agents there are' }, savedChat('a', ['Hi']))).toContain('Your own: Coach, Chef.')
})

test('whoever asks whether anything is backed up hears when it last was', async () => {
  freshState()
  const chat = savedChat('a', ['Is my stuff backed up?'])
  // A function, so that each call asks for the state of the backup anew. `sought` is the title of
  // the row itself.
  const tell = () => wishes.find(({ name }) => name === 'setting')!.act!({ sought: 'Back up everything' }, chat)
  expect(await tell()).toContain('(now: No server copy yet)')
  // 180,000 milliseconds are three minutes, which the answer below has to show.
  writeDevice('vexora_sync76', { passedAt: Date.now() - 180_000 })
  expect(await tell()).toContain('(now: Server copy: 3 min ago)')
})
