/** One request to the public interface, for whoever looks into its speed. Nothing of what was said is in it. */
export interface TelemetryRow {
  at: number
  name: string
  method: string
  path: string
  status: number
  durationMs: number
}

const maxRows = 200
let enabled = false
let rows: TelemetryRow[] = []

export function setTelemetry(on: unknown): boolean {
  enabled = Boolean(on)
  return enabled
}

export function telemetryRows(): TelemetryRow[] {
  return rows.map((row) => ({ ...row }))
}

export function record(given: Partial<TelemetryRow>): TelemetryRow {
  const row = {
    at: given.at ?? Date.now(),
    name: (given.name || 'api.request').slice(0, 80),
    method: (given.method || 'GET').toUpperCase().slice(0, 8),
    path: (given.path?.split('?')[0] || '/v1').slice(0, 160),
    status: given.status || 0,
    durationMs: Math.max(0, given.durationMs ?? 0),
  }
  if (enabled) rows = [...rows, row].slice(-maxRows)
  return row
}
