/*
 * Draws the cards with what the user has settled for one connector, and holds the handlers for
 * their buttons and choices. `permissionCards` reads the record at each drawing and the handlers
 * write to it, so nothing is remembered here in between. The `press` and `name` of a row have to
 * match a key of `standingPresses` or `standingChanges`. A handler that isn't told the connector
 * takes it from `connectorView.detail`.
 */
import { gmailPermissionsSync119 } from '#connectors/accounts'
import { connRequestWrite64 } from '#connectors/check-and-sign-out'
import { connFind76, connPermGroup64 } from '#connectors/find-connector'
import { firstOf } from '#connectors/operation-cards'
import { changeConnector, connDraftsTier119, connectorRecord } from '#connectors/records'
import { connectorView } from '#connectors/screen-state'
import { connPermRow64, permissionChanges } from '#connectors/service-screen-rows'
import { setBackgroundUse } from '#connectors/use-in-background'
import type { Markup } from '#kit/markup'
import { choiceRow, rowWithButton, settingGroup, textRow } from '#kit/setting-rows'

/**
 * Background use has no middle way: whatever isn't stored as `deny` is shown as allowed, even when
 * there is no record yet.
 */
const allowOrDeny = [
  ['allow', 'Allow'],
  ['deny', 'Deny'],
] as const

const tiers = [
  ['allow', 'Allow'],
  ['ask', 'Ask'],
  ['deny', 'Deny'],
] as const

/** What the user has settled for a connector, once for all times. */
export function permissionCards(id: string): readonly (Markup | null)[] {
  // The `!` holds only for an id that can be found, so the caller has to have looked it up before.
  const { name, perms } = connFind76(id)!
  const record = connectorRecord(id)
  const labels = { read: [] as string[], write: [] as string[] }
  // The first word decides: “Read mail” goes to `read`, “Send mail” to `write`, and so does a
  // label whose first word the pattern doesn't know.
  for (const label of perms) labels[connPermGroup64(label)].push(label)
  // Either way in is enough: a sign-in with write scope, or a key that may write.
  const mayWrite = record?.scopeLevel === 'write' || record?.keyClass === 'write'
  return [
    settingGroup(
      'Background sync',
      [
        choiceRow({
          title: `Background sync for ${name}`,
          name: 'background',
          chosen: record?.bgSync === 'deny' ? 'deny' : 'allow',
          options: allowOrDeny,
        }),
      ],
      `Allow lets scheduled jobs and background sync use ${name}. Deny stops them — your own chats still can.`,
    ),
    ...(id === 'gmail' ? mailCards() : []),
    settingGroup(
      'Read',
      firstOf(
        'Read',
        labels.read.map((label) => connPermRow64(id, label)),
      ),
    ),
    settingGroup(
      'Write & delete',
      firstOf(
        'Write',
        labels.write.map((label) => (mayWrite ? connPermRow64(id, label) : lockedRow(id, label))),
      ),
    ),
  ]
}

/** Before there is a sign-in or a key, there is nothing to which writes could be added. */
function lockedRow(id: string, label: string): Markup {
  const row = textRow({ title: `${label} — needs additional access` })
  const { state, keyFingerprint } = connectorRecord(id) ?? {}
  if (state !== 'connected' && !keyFingerprint) return row
  // Every such button asks for write access to the whole connector. The label only tells the rows
  // apart, and `addAccess` doesn't use it.
  return rowWithButton(row, { label: 'Add', about: label, press: 'addAccess', id: label })
}

function mailCards(): readonly (Markup | null)[] {
  const allowed = Object.keys(connectorRecord('gmail')?.alwaysAllow ?? {})
  const people = allowed.map((address) =>
    rowWithButton(textRow({ title: address }), { label: 'Revoke', about: address, press: 'revoke', id: address }),
  )
  const nobody = textRow({ title: 'Nobody yet — allow a recipient from the send card in chat.' })
  return [
    settingGroup(
      'Always allowed recipients',
      people.length > 0 ? people : [nobody],
      'A mail that you order to these people goes out without asking, unless the chat has just read what others have written. Revoke one to ask again.',
    ),
    settingGroup(
      'Drafts in search',
      [choiceRow({ title: 'Drafts in search for Gmail', name: 'drafts', chosen: connDraftsTier119(), options: tiers })],
      'Allow shows your drafts when you search your mail. Ask asks once per search. Deny leaves them out.',
    ),
  ]
}

export const standingPresses = {
  addAccess: (): Promise<void> => connRequestWrite64(connectorView.detail),
  revoke(address: string): void {
    // Takes out the one address and passes on a new object with the others, so their leave stays
    // as it was.
    const { [address]: _, ...others } = connectorRecord('gmail')?.alwaysAllow ?? {}
    changeConnector('gmail', { alwaysAllow: others })
  },
}

export const standingChanges = {
  ...permissionChanges,
  background: (choice: string): void => void setBackgroundUse(connectorView.detail, choice as 'allow' | 'deny'),
  drafts(tier: string): void {
    changeConnector('gmail', { draftsTier: tier as 'allow' | 'ask' | 'deny' })
    // The server has its own copy, by which it searches.
    void gmailPermissionsSync119(tier)
  },
}
