/*
 * Draws the permissions screen and handles what is pressed or changed on it. Decisions and
 * defaults come from the permission store, while task rules and the training choice live in the
 * shared state. Rows name their handler by a string, which has to match a key in the exported
 * presses or changes. Task fields carry no id of their own: the drawn wrapper holds it, and the
 * change handlers read it back from there.
 */
import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { actionRow, pickRow, settingGroup, switchRow, textRow } from '#kit/setting-rows'
import { appNames } from '#rules/app-names'
import { idOf, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { handOverAgentData } from '#settings/backup/readable-copy'
import { ruledTasks } from '#settings/status/records'
import { permissionRows, permitTask } from '#settings/status/task-permission'
import { systemOwned105, titleOf } from '#settings/status/tasks'
import { askAgain, decisionRows } from '#tools/permission-rows'
import { changePermissions, permsLoad6, type Strictness } from '#tools/permission-store'

/** What the user allows: first what leaves the device, then what the assistant may do with its own work. */
export function draw(): Markup {
  const { defaults, rules, used } = permsLoad6()
  // One rule or one past use is enough, whether the key is "vault" or has a site, as in
  // "vault:shop.example". With neither, the group for web defaults is left out.
  const sharesLogins = [...Object.keys(rules), ...Object.keys(used)].some((key) => key.startsWith('vault'))
  const items = ruledTasks()
  return html`
    ${settingGroup(
      'Manage permissions',
      [
        ...decisionRows(),
        actionRow({
          title: 'Everything that has ever been allowed',
          press: 'openServices',
          forward: true,
        }),
      ],
      'Before Vexora uses your shell, a saved login or your account at a site, or a service that is set to Ask, it asks first. What you allow for good stands here and can be taken back. Your models, the code runner and web searches are used without asking.',
    )}
    ${settingGroup(appNames.services, [
      levelRow('connectors', 'some', 'Before actions that may share your information or make important changes'),
      levelRow('connectors', 'always', 'Before anything is done there'),
    ])}
    ${
      sharesLogins &&
      settingGroup('Web access defaults', [
        levelRow('web', 'some', 'Before sharing a saved login with a website'),
        levelRow('web', 'always', 'Ask before every sign-in share'),
      ])
    }
    ${items.map(itemGroup)}
    ${items.length > 0 && html`<p class="setting-note">A permission set to Ask waits for your go-ahead: in Status before something runs, in its chat before it changes anything. Deny stops it outright. System rules — the ones that keep Vexora itself running — cannot be changed.</p>`}
    ${settingGroup(
      'Your data',
      [
        switchRow({
          title: 'Do not use my chats to train models',
          about:
            'A preference recorded here. Vexora does not train on your chats — there is no training pipeline — so this is a statement of your choice, kept on this device.',
          name: 'training',
          on: state.perms105.trainingOptOut,
        }),
        actionRow({ title: 'Download your agent data', icon: 'download', press: 'download' }),
      ],
      'Download everything Vexora holds about your work — chats, notes, the list of your files, active tasks, goals, tracked items, Feed, ideas and permissions. Your saved logins never travel. What the service of a model does with your chats stands in its own terms.',
    )}`

  // The kind serves both as the key in the defaults and as the name of the press handler, and the
  // level is the id handed to it. Choosing "Always ask" for connectors thus ends in
  // presses.connectors('always').
  function levelRow(kind: keyof typeof defaults, level: Strictness, about: string): Markup {
    const title = level === 'some' ? 'Ask for some actions' : 'Always ask'
    return pickRow({ title, about, press: kind, id: level, isChosen: defaults[kind] === level })
  }
}

/** Something of the assistant's own work, such as a scheduled task, which has a rule of its own. */
function itemGroup(id: string): Markup {
  // A rule can outlast its task or belong to something that is no scheduled task; then nothing is
  // found and the id stands in as origin and as title.
  const task = schedulerMirrorRead20().find((one) => idOf(one) === id)
  const isOfApp = systemOwned105(task ?? { origin: id })
  const rows = isOfApp ? [textRow({ title: 'Set by the app — cannot be changed.' })] : permissionRows(id)
  // The change handlers depend on this attribute to learn which task a field belongs to.
  return html`<div data-key="${id}">${settingGroup(task ? titleOf(task) : id, rows)}</div>`
}

/**
 * Throws when the field lies outside a task's wrapper, so read and write fields must stay inside
 * one.
 */
const taskOf = (field: HTMLElement) => field.closest<HTMLElement>('[data-key]')!.dataset.key!

const chooseDefault = (kind: 'connectors' | 'web') => (level: string) =>
  changePermissions(({ defaults }) => {
    // Changes the store's object in place within the callback and leaves the other default as it
    // was. The cast checks nothing: the level has to come from a row drawn above.
    defaults[kind] = level as Strictness
  })

export const presses = {
  askAgain,
  // Looked up at the moment of the press, and does nothing while no such function is registered.
  openServices: () => late.openSettingsScreen76?.('settings-sharing'),
  connectors: chooseDefault('connectors'),
  web: chooseDefault('web'),
  download: handOverAgentData,
}

export const changes = {
  training(value: string) {
    // Any value other than "on" counts as off. This choice sits in the shared state and not in the
    // permission store, so it needs its own save.
    state.perms105.trainingOptOut = value === 'on'
    save()
  },
  // Hands back the result of permitTask, so a caller can wait until the change is through.
  read: (level: string, field: HTMLElement) => permitTask(taskOf(field), 'read', level),
  write: (level: string, field: HTMLElement) => permitTask(taskOf(field), 'write', level),
}
