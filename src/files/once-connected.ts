import { isStop } from '#core/guard'
import { missingParts } from '#core/missing-parts'
import { repaint } from '#core/shows'
import type { Attachment } from '#files/attachment'
import { shouldQueue } from '#relay/connection'

/**
 * Without a connection, what reads a file may not have come yet: over plain http the device keeps no copy of the app. The file waits, and is read
 * once the connection is back.
 */
export async function onceConnected<Result>(item: Attachment, read: () => Promise<Result>): Promise<Result> {
  for (;;) {
    try {
      return await read()
    } catch (error) {
      const isCutOff = shouldQueue() || missingParts.size > 0
      if (!isCutOff || isStop(error) || item.removed20) throw error
    }
    Object.assign(item, { awaitsConnection: true, stage: 'Waits for the connection' })
    repaint()
    await new Promise((goOn) => window.addEventListener('vexora:reconnected', goOn, { once: true }))
    delete item.awaitsConnection
  }
}
