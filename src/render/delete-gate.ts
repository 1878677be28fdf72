import { askOnce74 } from '#chats/ask-once'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { matches } from '#kit/screen-size'

const noticeKey = 'vexora_del_notice105_v1'

const first = {
  kind: 'delete-notice105',
  text: 'Deleting a message removes it for good — it stays gone after a reload. You can delete your own messages any time.',
  buttons: [
    { id: 'delete', label: 'Delete it' },
    { id: 'cancel', label: 'Keep it' },
  ],
}
const later = {
  kind: 'delete-confirm105',
  text: 'Delete this message?',
  buttons: [
    { id: 'delete', label: 'Delete' },
    { id: 'cancel', label: 'Cancel' },
  ],
}

/** Whether a file of the message may go. The first time on a device, the user learns what that means. */
export function deleteGate105(chat: Chat | null, _message?: Message): Promise<boolean> {
  const isKnown = noticeSeen105()
  // Before the answer, so that it's never said twice.
  if (!isKnown) writeDeviceText(noticeKey, '1')
  if (isKnown && isTouch105()) return Promise.resolve(true)
  const ask = async () => (await askOnce74(chat, isKnown ? later : first)) === 'delete'
  return guard('Asking before a file is deleted', ask, true)
}

function noticeSeen105(): boolean {
  return readDeviceText(noticeKey) === '1'
}

function isTouch105(): boolean {
  return matches('(pointer: coarse)') || navigator.maxTouchPoints > 0
}
