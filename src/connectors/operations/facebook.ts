import type { Leg } from './leg'

/** The Pages that the user manages, and Messenger for them. */
export const facebook = {
  auth: 'apikey',
  keyHint:
    'Paste a long-lived user access token from developers.facebook.com (a system user token lasts 60 days). It reads your posts, feed, events and the Pages you manage, sends Messenger messages and publishes posts, photos, videos, Reels and stories as your Page — friends, groups and Marketplace have no API.',
  absent: ['deletePageStory'],
  ops: {
    getPost: ['r', 'View your posts', 'postId*'],
    getPostComments: ['r', 'View comments on your posts', 'postId*'],
    resolveShareLink: ['r', 'View shared links', 'url*'],
    feedEventsStories: ['r', 'View your feed, events and stories', 'pageId'],
    pageBestPosts: ['r', "View your Page's best posts", 'pageId*'],
    pageBestTime: ['r', "View your Page's best time to post", 'pageId*'],
    pageStories: ['r', "View your Page's stories", 'pageId*'],
    listPages: ['r', 'View your Pages', 'limit'],
    /** By its id, or one of the user's own by its name. */
    getPage: ['r', 'View your Pages', 'pageId*'],
    /** Of one Page or of all, by its id or name. */
    listMessages: ['r', "View your Page's messages", 'pageId', 'query'],
    sendMessenger: ['w', 'Send Messenger messages', 'pageId*', 'recipientId*', 'text*'],
    sendMessengerAttach: [
      'w',
      'Send Messenger messages',
      'pageId*',
      'recipientId*',
      'attachmentUrl*',
      'attachmentType',
    ],
    publishPagePost: ['w', 'Publish Page posts', 'pageId*', 'message', 'link'],
    publishPagePhoto: ['w', 'Publish Page posts', 'pageId*', 'mediaUrl*', 'caption', 'published'],
    publishPageVideo: ['w', 'Publish Page posts', 'pageId*', 'mediaUrl*', 'caption'],
    publishPageReel: ['w', 'Publish Page Reels', 'pageId*', 'mediaUrl*', 'caption'],
    publishPagePhotoStory: ['w', 'Publish Page stories', 'pageId*', 'photoId*'],
    publishPageVideoStory: ['w', 'Publish Page stories', 'pageId*', 'videoId*'],
    deletePageStory: ['w', 'Publish Page stories', 'storyId*'],
    schedulePagePost: [
      'w',
      'Publish Page posts',
      'pageId*',
      'message',
      'link',
      'scheduledPublishTime*',
      'attachedMedia',
    ],
    addReaction: ['w', 'React to posts', 'objectId*', 'reactionType*'],
    removeReaction: ['w', 'React to posts', 'objectId*'],
    addComment: ['w', 'Comment on posts', 'objectId*', 'message*'],
    updatePagePost: ['w', 'Edit Page posts', 'postId*', 'message*'],
    getVideoStatus: ['r', "View your Page's videos", 'videoId*'],
  },
} as const satisfies Leg
