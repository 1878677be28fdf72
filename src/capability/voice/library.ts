import { agents } from '#capability/voice/agents'
import { dictation } from '#capability/voice/dictation'
import { inCall } from '#capability/voice/in-call'
import { liveAudio } from '#capability/voice/live-audio'
import { meetings } from '#capability/voice/meetings'
import { ownVoice } from '#capability/voice/own-voice'
import { realtime } from '#capability/voice/realtime'
import { setUp } from '#capability/voice/set-up'
import { spoken } from '#capability/voice/spoken'
import { transcripts } from '#capability/voice/transcripts'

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
