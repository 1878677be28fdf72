/*
 * Gathers the functions of the client in one object, so that callers need a single import.
 */
import { pollReady, runToolsBounded } from '#operations/services/client/bounded'
import { middleware, request, requestResult } from '#operations/services/client/request'
import { validateSchema } from '#operations/services/client/schema'
import { mockProvider } from '#operations/services/client/scripted'
import { setTelemetry, telemetryRows } from '#operations/services/client/telemetry'
import { applyExtraParams, field, normaliseHistory, parseTyped } from '#operations/services/client/values'

/**
 * Both request and rawRequest are the same function. The freeze below is shallow: members can't be
 * replaced, but the lists inside middleware can still take functions.
 */
const operations = {
  request,
  rawRequest: request,
  requestResult,
  applyExtraParams,
  field,
  parseTyped,
  validateSchema,
  normaliseHistory,
  pollReady,
  mockProvider,
  runToolsBounded,
  setTelemetry,
  telemetryRows,
  middleware,
}

/** For code that calls the relay's public interface, and for checks of structured data. */
export const ApiSdk164: Readonly<typeof operations> = Object.freeze(operations)
