import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { actionRow, choiceRow, pickRow, rowWithButton, settingGroup, switchRow, textRow } from '#kit/setting-rows'
import { permFor105, revokeWebsite105, setPerm105, type WebsiteGrant } from '#rules/records/item-rules'
import { idOf } from '#schedule/mirror'
import { dateAndTime } from '#settings/status/entries'
import { handOverAgentData } from '#settings/status/export'
import { systemOwned105, titleOf } from '#settings/status/tasks'
import { askAgain, decisionRows } from '#tools/permission-rows'
import { changePermissions, permsLoad6, type Strictness } from '#tools/permission-store'

/** What the user allows: first what leaves the device, then what the assistant may do with its own work. */
export function draw(): Markup {
  const { defaults, rules, used } = permsLoad6()
  const sharesLogins = [...Object.keys(rules), ...Object.keys(used)].some((key) => key.startsWith('vault'))
  const items = Object.keys(state.perms105.items)
  return html`
    ${settingGroup(
      'Manage permissions',
      [
        ...decisionRows(),
        actionRow({
          title: 'Connectors — everything that has ever been allowed',
          press: 'openServices',
          forward: true,
        }),
      ],
      "When Vexora wants to share something with a service, it asks first: Allow once, Always allow, or Don't allow. Always-allow choices are remembered and can be taken back. Web searches go out without asking.",
    )}
    ${settingGroup('Connector defaults', [
      levelRow('connectors', 'some', 'Before actions that may share your information or make important changes'),
      levelRow('connectors', 'always', 'Before any connector action'),
    ])}
    ${
      sharesLogins &&
      settingGroup('Web access defaults', [
        levelRow('web', 'some', 'Before sharing a saved login with a website'),
        levelRow('web', 'always', 'Ask before every sign-in share'),
      ])
    }
    ${items.map(itemGroup)}
    ${items.length > 0 && html`<p class="setting-note">A permission set to Ask waits for your go-ahead in Status; Deny stops it outright. System rules — the ones that keep Vexora itself running — cannot be changed.</p>`}
    ${settingGroup('Websites', state.perms105.websites.map(websiteRow))}
    ${settingGroup(
      'Training',
      [
        switchRow({
          title: 'Do not use my chats to train models',
          name: 'training',
          on: state.perms105.trainingOptOut,
        }),
      ],
      'A preference recorded here. Vexora does not train on your chats — there is no training pipeline — so this is a statement of your choice, kept on this device.',
    )}
    ${settingGroup(
      'Your data',
      [actionRow({ title: 'Download your agent data', icon: 'download', press: 'download' })],
      'Download everything Vexora holds about your work — chats, notes, files, active tasks, goals, tracked items, Feed, ideas and permissions. Your saved logins never travel.',
    )}`

  function levelRow(kind: keyof typeof defaults, level: Strictness, about: string): Markup {
    const title = level === 'some' ? 'Ask for some actions' : 'Always ask'
    return pickRow({ title, about, press: kind, id: level, isChosen: defaults[kind] === level })
  }
}

const sides = { read: 'Read', write: 'Write' } as const
const levels = [
  ['allow', 'Allow'],
  ['ask', 'Ask'],
  ['deny', 'Deny'],
] as const

/** Something of the assistant's own work, such as a scheduled task, which has a rule of its own. */
function itemGroup(id: string): Markup {
  const task = late.schedulerMirrorRead20?.().find((one) => idOf(one) === id)
  const rows = systemOwned105(task ?? { origin: id })
    ? [textRow({ title: 'Set by the app — cannot be changed.' })]
    : (['read', 'write'] as const).map((side) =>
        choiceRow({ title: sides[side], name: side, chosen: permFor105(state.perms105, id, side), options: levels }),
      )
  return html`<div data-key="${id}">${settingGroup(task ? titleOf(task) : id, rows)}</div>`
}

function websiteRow({ origin, grantedAt, via }: WebsiteGrant): Markup {
  const about = [grantedAt && `Granted ${dateAndTime(grantedAt)}`, via].filter(Boolean).join(' · ')
  return rowWithButton(textRow({ title: origin, about }), {
    label: 'Revoke',
    about: origin,
    press: 'revoke',
    id: origin,
  })
}

const chooseDefault = (kind: 'connectors' | 'web') => (level: string) =>
  changePermissions(({ defaults }) => {
    defaults[kind] = level as Strictness
  })

export const presses = {
  askAgain,
  openServices: () => late.openSettingsScreen76?.('settings-sharing'),
  connectors: chooseDefault('connectors'),
  web: chooseDefault('web'),
  revoke(origin: string) {
    revokeWebsite105(state.perms105, origin)
    save()
  },
  download: handOverAgentData,
}

const permit = (side: 'read' | 'write') => (level: string, field: HTMLElement) => {
  setPerm105(state.perms105, field.closest<HTMLElement>('[data-key]')?.dataset.key, side, level)
  save()
}

export const changes = {
  read: permit('read'),
  write: permit('write'),
  training(value: string) {
    state.perms105.trainingOptOut = value === 'on'
    save()
  },
}
