export type ZoneCheck = { ok: true; zone: string } | { ok: false; reason: string }

/** Accepts the names of the platform's time-zone database, as they were given. */
export function validateZone(name: unknown): ZoneCheck {
  const zone = String(name ?? '').trim()
  if (!zone) return { ok: false, reason: 'no zone given' }
  try {
    new Intl.DateTimeFormat('en', { timeZone: zone })
    return { ok: true, zone }
  } catch {
    return { ok: false, reason: `not an IANA zone: ${String(name)}` }
  }
}
