/*
 * Shortcuts, a tab of one screen, feature flags and the signed-in account are read and changed
 * here, all through named adapters, and nothing is stored. Steps that wait for the app run as
 * generators inside `inSteps`, where `yield` gives what an `ask` answered. Refusals come back as
 * values, so an answer is tested for one before its fields are used. Shortcut maps, flags and the
 * end of a session are written only when `confirmed` is exactly `true`; a truthy text such as
 * "yes" isn't enough. Both account operations begin with `signedIn`, which lets only a verified
 * session through.
 */
import { html } from '#kit/markup'
import type { Adapters } from '#operations/kit/adapters'
import { type Later, settled } from '#operations/kit/connection'
import type { Given } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import {
  ask,
  clean,
  inSteps,
  isConfirmed,
  isRefused,
  type Refusal,
  refuse,
  safeId,
  secureAddress,
  text,
} from '#operations/ui-r16/frame'
import { isRecord, recordOf } from '#rules/record'

/** Keys, tabs, switches and the account of the app itself, each reached through what the app hands in. */

type Shortcuts = Record<string, unknown>

type ShortcutRequest = Given<'action' | 'actionId' | 'keys' | 'confirmed'>

/** The map is kept as it was read, with the one change: a name in it is nobody's secret. */
export function manageKeyboardShortcutsR16(adapters: Adapters | null | undefined, request?: ShortcutRequest): unknown {
  const { action: wanted, confirmed } = recordOf(request)
  const action = text(wanted, 24, 'list')
  return inSteps<unknown>(function* () {
    const shortcuts = yield ask(adapters, 'readKeyboardShortcutMap')
    // A refusal is an object as well, so it has to be told apart before `isRecord` could take it
    // for a map of shortcuts.
    if (isRefused(shortcuts)) return shortcuts
    if (!isRecord(shortcuts)) return refuse('MISSING', 'Keyboard shortcuts are not connected.')
    if (action === 'list') return { ok: true, status: 'READY', shortcuts: { ...shortcuts } }
    if (action === 'reset') {
      const usual = yield ask(adapters, 'readDefaultKeyboardShortcuts')
      if (!isRecord(usual) || isRefused(usual)) return refuse('MISSING', 'Default shortcuts are not available.')
      // The defaults are read before the confirmation is looked at: whoever is asked to confirm
      // can count on there being defaults. They replace the whole map and aren't merged into it.
      return confirmed === true
        ? ask(adapters, 'saveKeyboardShortcutMap', { ...usual })
        : refuse('DENIED', 'Confirm to restore the default shortcuts.')
    }
    if (action !== 'rebind' && action !== 'disable') {
      return refuse('INVALID', 'That shortcut option is not recognised.')
    }
    // Conflicts are found before the confirmation matters, so a PREVIEW shows a map that passed
    // the same checks as one that is saved. The confirmed call reads the map anew and builds the
    // change on that.
    const changed = withShortcut(shortcuts, request, action === 'disable')
    if (isRefused(changed)) return changed
    return confirmed === true
      ? ask(adapters, 'saveKeyboardShortcutMap', changed)
      : { ok: true, status: 'PREVIEW', shortcuts: changed, requiresConfirmation: true }
  })
}

/**
 * Gives a changed copy and leaves the map that was read alone. Only an id that the map already
 * holds can be changed; `Object.hasOwn` keeps out inherited names such as "constructor".
 */
function withShortcut(shortcuts: Shortcuts, request: ShortcutRequest, isOff: boolean): Shortcuts | Refusal {
  const { actionId, keys: given } = recordOf(request)
  const id = safeId(actionId, 100)
  if (!id || !Object.hasOwn(shortcuts, id)) return refuse('INVALID', 'That shortcut cannot be changed.')
  // The id stays in the map with `null`. Were it deleted, the test above would refuse to bind it
  // again.
  if (isOff) return { ...shortcuts, [id]: null }
  const keys = text(given, 100)
  if (!keys) return refuse('INVALID', 'Enter a valid key combination.')
  // With "Ctrl+K" taken by another id, "ctrl+k" is a conflict. The id's own entry is passed over,
  // so giving it the keys it already has is allowed.
  const isSame = ([other, taken]: [string, unknown]) => other !== id && text(taken).toLowerCase() === keys.toLowerCase()
  if (Object.entries(shortcuts).some(isSame)) return refuse('CONFLICT', 'That key combination is already in use.')
  return { ...shortcuts, [id]: keys }
}

export function placeStatusLogsTabR16(adapters?: Adapters | null): unknown {
  const place = { screenId: 'settings-status105', tab: 'logs' }
  return inSteps<unknown>(function* () {
    const tabs = yield ask(adapters, 'inspectStatusScreenTabs', place.screenId)
    if (isRefused(tabs)) return tabs
    if (!Array.isArray(tabs)) return refuse('MISSING', 'The Status screen is not connected.')
    // With the tabs "overview" and "logs" this is 1, and the answer is ALREADY_PRESENT without the
    // placing adapter being called.
    const index = tabs.indexOf(place.tab)
    return index < 0
      ? ask(adapters, 'placeStatusScreenTab', place.screenId, place.tab)
      : { ok: true, status: 'ALREADY_PRESENT', ...place, index }
  })
}

export function manageFeatureFlagsR16(
  adapters: Adapters | null | undefined,
  request?: Given<'action' | 'name' | 'value' | 'confirmed'>,
): unknown {
  const { action: wanted, name: given, value, confirmed } = recordOf(request)
  const action = text(wanted, 16, 'read')
  if (action === 'set') {
    const name = safeId(given, 100)
    // A text such as "false" would count as true in a condition, so only a real boolean is taken.
    if (!name || typeof value !== 'boolean') return refuse('INVALID', 'Choose a valid feature and setting.')
    return confirmed === true
      ? ask(adapters, 'writeFeatureFlagToVexoraConfig', name, value)
      : refuse('DENIED', 'Confirm before changing this setting.')
  }
  if (action !== 'read') return refuse('INVALID', 'That feature-flag option is not recognised.')
  return inSteps<unknown>(function* () {
    const flags = yield ask(adapters, 'readFeatureFlagsFromVexoraConfig')
    if (isRefused(flags)) return flags
    return isRecord(flags)
      ? { ok: true, status: 'READY', flags: clean(flags) }
      : refuse('MISSING', 'Feature flags are not available in Settings.')
  })
}

/** The account of the app itself, or why there is none. */
function* signedIn(adapters: unknown, failed: string): Generator<unknown, Record<string, unknown> | Refusal, unknown> {
  // A read that fails becomes a refusal in the caller's own words, so both callers can treat it
  // like any other refusal.
  const session = yield settled(ask(adapters, 'readVerifiedSignInSession'), refuse('ERROR', failed))
  if (isRefused(session)) return session
  return isRecord(session) && session.verified === true
    ? session
    : refuse('MISSING', 'No verified sign-in session is available.')
}

export type ProfilePicture = { ok: true; status: 'READY' } & (
  | { element: HTMLImageElement }
  /** Where there is no page. */
  | { alt: string; hasPicture: true }
)

export function buildSignedInProfilePictureR16(
  adapters: Adapters | null | undefined,
  options?: Given<'label'>,
): Later<ProfilePicture | Refusal> {
  return inSteps<ProfilePicture | Refusal>(function* () {
    const session = yield* signedIn(adapters, 'The signed-in profile could not be read.')
    if (isRefused(session)) return session
    // `avatarUrl` counts only where the first address is empty. A first address that
    // `secureAddress` turns down ends in MISSING.
    const src = secureAddress(session.profilePictureUrl || session.avatarUrl)
    if (!src) return refuse('MISSING', 'A verified profile picture is not available.')
    const label = text(session.displayName, 100) || text(recordOf(options).label, 100, 'Profile picture')
    const alt = clean(label)
    // The address was accepted above, so `hasPicture` holds here although no element can be made.
    if (typeof document === 'undefined') return { ok: true, status: 'READY', alt, hasPicture: true }
    const element = make<HTMLImageElement>(
      html`<img class="vui-r16-profile-picture" alt="${alt}" loading="lazy" referrerpolicy="no-referrer" src="${src}" />`,
    )
    return { ok: true, status: 'READY', element }
  })
}

/**
 * `ok: false` with UNCONFIRMED is no refusal: it says that the outcome isn't known, and callers
 * shouldn't show it as a session that has ended.
 */
export interface Disconnection {
  ok: boolean
  status: 'REVOKED' | 'UNCONFIRMED'
  message: string
}

/** It is said to be over only when the server has said so. */
export function disconnectRemoteSessionR16(
  adapters: Adapters | null | undefined,
  request?: Given<'confirmed'>,
): Later<Disconnection | Refusal> {
  if (recordOf(request).confirmed !== true) return refuse('DENIED', 'Confirm before disconnecting this session.')
  return inSteps<Disconnection | Refusal>(function* () {
    const session = yield* signedIn(adapters, 'The signed-in session could not be checked.')
    if (isRefused(session)) return session
    // A failed request becomes `null`, which can't pass the test below and so ends as UNCONFIRMED.
    // The adapter has to confirm and also say `revoked: true`.
    const answer = yield settled(ask(adapters, 'requestRemoteSessionRevocation'), null)
    if (isConfirmed(answer) && recordOf(answer).revoked === true) {
      return { ok: true, status: 'REVOKED', message: 'The session was disconnected.' }
    }
    const message = 'Could not confirm that the session was disconnected. It may still be active.'
    return { ok: false, status: 'UNCONFIRMED', message }
  })
}
