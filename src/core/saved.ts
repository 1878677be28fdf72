/*
 * Declares the saved part of the state and tells for each field what it begins with and how its
 * stored value is read. The module declaration merges `Saved` into the shared `State`, so these
 * fields have their types wherever the state is used.
 */
import type { Fields } from '#core/fields'
import { map, text } from '#core/readers'
import type { Channel, ChannelId, Chat, Project } from '#core/records'
import { readChannels, readChats } from '#core/stored-forms'
import { type DeviceData, normDeviceData150 } from '#rules/records/device-data'
import { type Devices, normDevices150 } from '#rules/records/devices'

interface Saved {
  chats: Record<string, Chat>
  currentChatId: string | null
  projects: Record<string, Project>
  channels76: Record<ChannelId, Channel>
  devices150: Devices
  deviceData150: DeviceData
}

declare module '#core/state' {
  interface State extends Saved {}
}

/**
 * Without a stored value, devices are normalised at time 0, otherwise at the moment of reading.
 */
export const fields: Fields<Saved> = {
  chats: { first: () => ({}), read: readChats, reset: true },
  currentChatId: { first: () => null, read: text, reset: true, changesByItself: true },
  projects: { first: () => ({}), read: map, reset: true },
  channels76: { first: () => readChannels({}), read: readChannels, reset: true },
  devices150: { first: () => normDevices150(null, 0), read: (value) => normDevices150(value, Date.now()) },
  deviceData150: { first: () => normDeviceData150(null), read: normDeviceData150 },
}
