import { noteNames } from '#chats/others-words'
import { state } from '#core/state'
import { save } from '#core/storage'
import { findMeant } from '#memory/find-record'
import { literal } from '#rules/language/literal'
import { inQuotes } from '#rules/language/quotation-marks'
import { findDevice150 } from '#rules/records/devices'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { understandSays } from '#understand/says'

/** Where the results of a chat go. What else the message asks for is done as well. */
export async function chooseDevice({ text, chat, understanding }: Asked): Promise<Outcome> {
  const name = understanding.device150?.target
  if (!name) return null
  const isAll = understanding.intent === 'chat'
  const { list } = state.devices150
  const says = understandSays(chat)
  const [meant, ...others] = findMeant(
    list.map((device) => ({ ...device, title: device.name })),
    name,
  )
  // Nobody calls the phone by all that it is called: "Ann's old phone".
  const device = findDevice150(list, name) ?? (others.length === 0 ? meant : undefined)
  const isAny = name === 'any'
  // Whoever has the other device has named it.
  noteNames(chat, ...(device ? [device] : list).map((one) => one.name))
  if (isAny || device) {
    chat.deliverTo150 = device?.id
    save()
    const line = isAny ? says('anyDevice') : says('toDevice', { name: literal(device!.name) })
    return isAll ? say(chat, line) : null
  }
  // A small model fills in a device that the user never spoke of.
  if (!text.toLowerCase().includes(name.toLowerCase())) return null
  const devices = list.map((device) => literal(inQuotes(device.name, says.tongue)))
  const told = await say(chat, says('noDevice', { name, devices: devices.join(', ') }))
  return isAll ? told : null
}
