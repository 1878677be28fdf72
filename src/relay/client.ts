/*
 * Gathers the relay client's operations, each imported from a module beside it, into one object
 * that is frozen, so no importer can swap an operation for the others.
 */
import { pollReady, runToolsBounded } from '#relay/client/bounded'
import { middleware, request, requestResult } from '#relay/client/request'
import { validateSchema } from '#relay/client/schema'
import { mockProvider } from '#relay/client/scripted'
import { setTelemetry, telemetryRows } from '#relay/client/telemetry'
import { applyExtraParams, field, normaliseHistory, parseTyped } from '#relay/client/values'

/**
 * rawRequest and request are the same function under two names.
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
