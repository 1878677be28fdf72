import { backUpAnew } from '#core/backup'
import { writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { writeLasting } from '#core/late-writes'
import { endOffer } from '#core/restore-answer'
import { PAIR_CODE, pairSecret150, secureRandom, syncKey150, userKey76 } from '#core/sync-key'
import { joinFromFormerKey, leaveFormerKey } from '#relay/former-key'
import { foldPairCode, makePairCode, pairCodeProblem150 } from '#rules/safety/pairing'

const madeAt = 'vexora_pair150_at'

/** The code that the user's other devices need. Asking for it pairs this device, so nothing asks but the user. */
export function pairCode150(): string {
  const code = pairSecret150()
  return code.length === 10 ? code : pairNewCode150()
}

/** Locks out every device that holds the former code. Empty when none could be made. */
export function pairNewCode150(): string {
  const code = guard('Making a pairing code', () => makePairCode(secureRandom), '')
  const former = syncKey150()
  if (!code || !take(code)) return ''
  void guard('Leaving the former key', () => leaveFormerKey(former), undefined)
  writeDeviceText(madeAt, String(Date.now()))
  // Whoever gives the code to another device wants both to hold the same.
  endOffer()
  return code
}

/** Takes the code of the user's other device, however it was typed. False for one that can't be right. */
export function pairFromCode150(typed: string): boolean {
  if (pairCodeProblem150(typed)) return false
  const code = foldPairCode(typed)
  if (code === pairSecret150()) return true
  const former = syncKey150()
  if (!take(code)) return false
  void guard('Bringing along what lay under the former key', () => joinFromFormerKey(former), undefined)
  // Who types it in wants both to hold the same: nothing is left to ask.
  endOffer()
  return true
}

function take(code: string): boolean {
  // Without a key of its own the others would have no name for this device.
  userKey76()
  if (!writeLasting(PAIR_CODE, code)) return false
  backUpAnew()
  return true
}

export { pairCodeProblem150 }
