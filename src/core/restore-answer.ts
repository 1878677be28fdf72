import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'

/** What the user has said to the offer of what the server keeps. */
export const decided = 'vexora_pull76'

/** Whoever goes on without an answer is asked again at the next start, though there are chats by then. */
export function isUnanswered(): boolean {
  return readDeviceText(decided) === 'asked'
}

export function noteAsked(): void {
  writeDeviceText(decided, 'asked')
}

/** The user has asked for it before the page could bring it back: then there is no question any more. */
export function wantRestored(): void {
  writeDeviceText(decided, 'wanted')
}

export function isWanted(): boolean {
  return readDeviceText(decided) === 'wanted'
}

/** The user has said yes, or there is nothing to ask. From then on paired devices hold the same. */
export function endOffer(): void {
  writeDeviceText(decided, 'done')
}

export function isInStep(): boolean {
  return readDeviceText(decided) === 'done'
}

/** Nobody asks again: it waits in Settings. */
export function refuseOffer(): void {
  writeDeviceText(decided, 'refused')
}

export function isAnswered(): boolean {
  return ['done', 'refused'].includes(readDeviceText(decided) ?? '')
}

/** Asked, and not answered with a yes: what the server keeps besides stays there until then, be it a note or a message. */
export const waitsForYes = (): boolean => ['asked', 'refused'].includes(readDeviceText(decided) ?? '')

/** The chats of another key are offered anew. */
export function offerAgain(): void {
  removeDevice(decided)
}
