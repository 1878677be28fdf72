/*
 * Merges ten groups of voice operations into one flat object and exports it under two names. The
 * spreads run in order, so when two groups share a key, the later group wins, even over `version`.
 */
import { agents } from '#operations/voice/agents'
import { dictation } from '#operations/voice/dictation'
import { inCall } from '#operations/voice/in-call'
import { liveAudio } from '#operations/voice/live-audio'
import { meetings } from '#operations/voice/meetings'
import { ownVoice } from '#operations/voice/own-voice'
import { realtime } from '#operations/voice/realtime'
import { setUp } from '#operations/voice/set-up'
import { spoken } from '#operations/voice/spoken'
import { transcripts } from '#operations/voice/transcripts'

export const VoiceCoreR11 = {
  version: '7.0.168-r11-draft',
  ...realtime,
  ...inCall,
  ...transcripts,
  ...agents,
  ...meetings,
  ...spoken,
  ...ownVoice,
  ...setUp,
  ...dictation,
  ...liveAudio,
}

export { VoiceCoreR11 as operations }
