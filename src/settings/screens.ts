/*
 * Registers the screens of the settings, with what their rows show and the words by which they are
 * found. Each `load` imports its screen dynamically, so registering doesn't load the screen's
 * code. What may change while the page is open is a function or a getter, and is worked out when
 * it is read. An entry with `under` hangs below the entry whose `id` it names.
 */
import { appNames } from '#rules/app-names'
import { SELFCHAT_BACKEND_LABEL160, selfChatPlace160 } from '#settings/chat-copies/place'
import '#settings/general-rows'
import { state } from '#core/state'
import { isWide } from '#kit/screen-size'
import { addSettings, allSettings, isScreen } from '#kit/settings-table'
import { themeNames } from '#settings/appearance'
import { hasCloudBrowser } from '#settings/cloud-browser'
import { displayName } from '#settings/display-name'
import { pendingApprovals105, ruledTasks } from '#settings/status/records'
import { storedTheme76 } from '#settings/theme'
import { isUpToUser, permsLoad6 } from '#tools/permission-store'

/** How much the user has decided for good. */
const countDecisions = () => Object.keys(permsLoad6().rules).filter(isUpToUser).length + ruledTasks().length

// `settings-advanced` is named by two entries through `under`, so its `id` can't change alone.
addSettings(
  {
    id: 'settings-general',
    panel: 'general',
    title: 'General',
    icon: 'settings',
    group: 'you',
    place: 2,
    // A phone has all rows in one list.
    isShown: isWide,
    // Gathers the titles and words of the rows that are not screens, so a search for one of them
    // also finds this entry. As a getter it includes rows that are registered later. Leaving out
    // the screens matters: if this entry were among the rows, reading its words would call the
    // getter again without end. A row without words adds only a space.
    get words() {
      return allSettings()
        .flatMap((row) => (isScreen(row) ? [] : [row.title, row.words]))
        .join(' ')
    },
    // The other loaders hand over their module as it is; here `drawControls` has to be passed on
    // under the name `draw`.
    load: async () => ({ draw: (await import('#settings/list-of-settings')).drawControls }),
  },
  {
    id: 'appear',
    panel: 'appear',
    row: 'appearanceRow',
    back: 'appearBack',
    title: 'Appearance',
    icon: 'appearance',
    group: 'you',
    place: 3,
    // Read from the store at each call, so the label follows a change of theme.
    value: () => themeNames[storedTheme76()],
    valueId: 'appearanceVal',
    words: 'theme dark light mode colour color text size font',
    load: () => import('#settings/appearance-screen'),
  },
  {
    id: 'settings-profile',
    panel: 'profile',
    title: 'Profile',
    icon: 'user',
    group: 'you',
    place: 1,
    value: displayName,
    words: 'name display account sign in',
    // The whole module is handed over, so its `changes` come along with `draw`.
    load: () => import('#settings/profile-screen'),
  },
  {
    id: 'settings-status105',
    panel: 'status163',
    row: 'statusRow105',
    back: 'statusBack105',
    title: 'Status',
    about: 'What runs now, and what waits for your yes',
    icon: 'status',
    group: 'assistant',
    place: 5,
    // Once the user has put it on the bar.
    get section() {
      // Gives no section while `status` is among the hidden ones of the bar. As a getter it
      // follows the user's choice without a new registration.
      return state.nav105.hidden.includes('status') ? undefined : 'status'
    },
    value() {
      // Counted at each call: two pending approvals give “2 waiting”, none gives “All clear”.
      const waiting = pendingApprovals105(state.approvals105).length
      return waiting > 0 ? `${waiting} waiting` : 'All clear'
    },
    valueId: 'statusCount105',
    words: 'running now done finished away background stop busy approve allow log console',
    load: () => import('#settings/status/status-screen'),
  },
  {
    id: 'settings-perms105',
    panel: 'perms163',
    row: 'permsRow105',
    back: 'permsBack105',
    title: 'Permissions',
    about: 'What Vexora may share and with whom',
    icon: 'key',
    group: 'connections',
    place: 85,
    value() {
      // Adds the stored rules that are up to the user to the tasks with a ruling: three and one
      // give “4 set”. Rules that aren't up to the user don't count, so there can be some and the
      // row still says “Defaults”.
      const set = countDecisions()
      return set > 0 ? `${set} set` : 'Defaults'
    },
    valueId: 'permsCount105',
    words: 'allow deny ask sharing services websites training download copy agent data',
    load: () => import('#settings/permissions-screen'),
  },
  {
    id: 'settings-privacy161',
    panel: 'privacy',
    back: 'privacyBack161',
    title: 'Privacy',
    icon: 'lock',
    group: 'connections',
    place: 90,
    words: 'history sync data server sees shared',
    load: () => import('#settings/privacy-screen'),
  },
  {
    id: 'settings-limits163',
    panel: 'limits163',
    row: 'limitsRow163',
    back: 'limitsBack163',
    title: 'Limits',
    // Asked at each read, so the text still fits when the answer about the cloud browser changes
    // after registration.
    get about() {
      return hasCloudBrowser()
        ? 'Daily usage, and what the services and the browser allow'
        : 'Daily usage and what the services allow'
    },
    icon: 'limits',
    under: 'settings-advanced',
    words: 'usage used tokens calls budget quota cost money spent month',
    load: () => import('#settings/limits-screen'),
  },
  {
    id: 'settings-advanced',
    title: 'Advanced',
    icon: 'build',
    group: 'about',
    place: 0,
    load: () => import('#settings/advanced-screen'),
  },
  {
    id: 'settings-help76',
    panel: 'help163',
    row: 'helpRow',
    back: 'helpBack76',
    title: 'Help & support',
    icon: 'help',
    group: 'about',
    place: 1,
    words: 'how to guide usage tokens feedback service status',
    load: () => import('#settings/help-screen'),
  },
  {
    id: 'settings-about',
    panel: 'about',
    row: 'aboutRow',
    title: 'About Vexora',
    icon: 'info',
    group: 'about',
    place: 99,
    words: 'version',
    load: () => import('#settings/about-screen'),
  },
)

addSettings({
  id: 'selfChat160',
  panel: 'selfchat163',
  back: 'selfChatBack160',
  title: appNames.chatCopies,
  about: 'Each chat also as a file, where you choose',
  icon: 'folder',
  under: 'settings-advanced',
  value() {
    const { on, backend, folderName } = selfChatPlace160()
    // Both the switch and a backend are needed, or the row says “Not set up”. The folder's name
    // goes first; an empty one gives way to the label of the backend.
    return on && backend ? folderName || SELFCHAT_BACKEND_LABEL160[backend] : 'Not set up'
  },
  words: 'folder copy mirror backup files markdown csv save',
  load: () => import('#settings/chat-copies/screen'),
})
