import type { Leg } from './leg'

/** A professional account of the user's. */
export const instagram = {
  auth: 'apikey',
  keyHint:
    'Paste a long-lived Instagram API token from your Meta app (Instagram Login). It reads your profile, posts, stories and insights, sends messages and publishes posts, Reels, carousels and stories — search, feed and saving have no API.',
  destructive: ['deleteMedia'],
  absent: ['deleteMedia'],
  ops: {
    getProfile: ['r', 'View Instagram profiles', 'username'],
    getPost: ['r', 'View Instagram posts', 'mediaId'],
    getTaggedMedia: ['r', 'View Instagram posts'],
    getComments: ['r', 'View comments on Instagram posts', 'mediaId*'],
    getStories: ['r', 'View your Instagram stories'],
    getPostInsights: ['r', 'View Instagram post insights', 'mediaId*'],
    getAccountInsights: ['r', 'View Instagram account insights', 'range'],
    getAccountInsightsWindow: ['r', 'View Instagram account insights', 'since*', 'until*'],
    listConversations: ['r', 'View your Instagram messages', 'query'],
    sendDm: ['w', 'Send Instagram messages', 'igUserId*', 'recipientId*', 'text*'],
    createContainer: [
      'w',
      'Publish Instagram posts',
      'igUserId*',
      'mediaUrl',
      'videoUrl',
      'caption',
      'mediaType',
      'children',
      'isCarouselItem',
    ],
    getContainerStatus: ['r', 'Publish Instagram posts', 'containerId*'],
    publishContainer: ['w', 'Publish Instagram posts', 'igUserId*', 'containerId*'],
    updateMedia: ['w', 'Change Instagram post settings', 'mediaId*', 'caption', 'commentEnabled'],
    deleteMedia: ['w', 'Delete Instagram posts', 'mediaId*'],
  },
} as const satisfies Leg
