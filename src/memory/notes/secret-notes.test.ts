/*
 * Checks how a correction or a new fact changes the title and text of a note that holds a code.
 * Each case goes through saidBeside with a plain note object, so nothing is read from or written
 * to the shared state.
 */
import { expect, test } from 'vitest'
import { saidBeside } from '#memory/notes/secret-notes'
import { emptyNote } from '#rules/records/life-records'

// A figure replaces 4471 when it has at least three characters, stands alone and comes with little
// else. "18" is too short, 9920 has the 1 of "1 May" beside it, and "300 seconds" brings too many
// other words.
test.each([
  ['Door code', 'The door code is 8834', 'Door code', '8834'],
  ['Wifi', 'Wifi 8834', 'Wifi', '8834'],
  ['Door code, Tom lives at 16', 'Tom lives at 18', 'Door code, Tom lives at 18', '4471'],
  ['Locker 37 in the gym, PIN', 'Locker 39 in the gym', 'Locker 39 in the gym, PIN', '4471'],
  ['Locker code, Tom has the key', 'Tom has 2 keys', 'Locker code, Tom has 2 keys', '4471'],
  ['Gate code', 'New gate code is 9920 from 1 May', 'Gate code', '4471\nNew gate code is 9920 from 1 May'],
  ['Alarm code', 'Alarm resets after 300 seconds', 'Alarm code', '4471\nAlarm resets after 300 seconds'],
])('of “%s”, “%s” takes the place of the code only if it is one', (title, now, nextTitle, text) => {
  const note = { ...emptyNote(), title, text: '4471' }
  expect(saidBeside(note, now, now)).toEqual({ title: nextTitle, text })
})

// "Alarm" isn't in the kept line, so that code goes below it instead of replacing 4471.
test.each([
  ['Bike shed code at work is 4471', 'bike shed code at work is 4417', 'Bike shed code at work is 4417'],
  ['Bike shed code at work is 4471', 'shed code 4417', 'Bike shed code at work is 4417'],
  ['Bike shed code at work is 4471', 'alarm code is 4417', 'Bike shed code at work is 4471\nalarm code is 4417'],
])('of “%s”, “%s” puts the code right where it stands', (text, now, next) => {
  const note = { ...emptyNote(), title: text, text }
  expect(saidBeside(note, now, 'its 4417 not 4471 sorry').text).toBe(next)
})

// "44" is named in the message, and 22 is as long as 23, so the rest of those codes stays. The
// last two are replaced whole.
test.each([
  ['heron-lake-44', '45', '45 not 44', 'heron-lake-45'],
  ['Otter22lake', '23', 'no, 23', 'Otter23lake'],
  ['4471', '4417', 'sorry, 4417', '4417'],
  ['47B12', '47B21', 'pardon, 47B21', '47B21'],
])('of “%s”, “%s” takes the place of as much as was put right', (text, now, message, next) => {
  expect(saidBeside({ ...emptyNote(), title: 'Wifi password', text }, now, message).text).toBe(next)
})
