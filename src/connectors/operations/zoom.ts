/*
 * Describes the Zoom operations as constant data, with `oauth_s2s` as the sign-in. Reading,
 * planning and deleting have a permission text each, so deleting is named apart from changing, and
 * it is the one operation under `destructive`.
 */
import type { Leg } from './leg'

export const zoom = {
  auth: 'oauth_s2s',
  keyHint:
    'Client ID, client secret and account ID of a Server-to-Server OAuth app from marketplace.zoom.us. It needs the scopes for meetings and recordings.',
  ops: {
    listMeetings: ['r', 'View your meetings and recordings', 'type'],
    getMeeting: ['r', 'View your meetings and recordings', 'id*'],
    listRecordings: ['r', 'View your meetings and recordings', 'from', 'to'],
    createMeeting: ['w', 'Plan and change meetings', 'title*', 'startTime', 'duration', 'text', 'timezone'],
    updateMeeting: ['w', 'Plan and change meetings', 'id*', 'title', 'startTime', 'duration', 'text', 'timezone'],
    deleteMeeting: ['w', 'Delete meetings', 'id*'],
  },
  destructive: ['deleteMeeting'],
} as const satisfies Leg
