import { state } from '#core/state'
import { save } from '#core/storage'
import { answerFrom, type Found, withAnswer } from '#rules/records/device-data'

/** Answers a connector's question from the contacts and the calendar that this device keeps. */
export function deviceDataRead150(service: string, operation: string, params?: unknown): Found {
  return answerFrom(state.deviceData150, service, operation, params, Date.now())
}

/** Keeps what a connector has answered. False when there was nothing to keep. */
export function deviceDataStore150(service: string, operation: string, params: unknown, answer: unknown): boolean {
  const next = withAnswer(state.deviceData150, service, operation, params, answer, Date.now())
  if (!next) return false
  state.deviceData150 = next
  save()
  return true
}
