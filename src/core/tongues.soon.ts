// The words by which a text tells its language. A new user has written nothing yet.
export { latestTongue, toldTongue, tongueBefore, tongueOf } from '#rules/language/languages'
