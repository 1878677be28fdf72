/*
 * Holds maySendMail to both sides of its line: messages that may want a mail sent, and near misses
 * with the same verbs that must not count.
 */
import { expect, test } from 'vitest'
import { maySendMail } from '#understand/mail-words'

// Some match a listed phrase, such as “reply”; others need a pattern, as “Schick Ben die Adresse”
// does with its capitalised name and article.
test.each([
  "Write to Anna that I'm late",
  "Tell Anna that I'm late",
  'Let my boss know I am ill',
  'Reply that I will come',
  'Tell my sister I will call her tonight',
  'Answer the last mail: yes, that works',
  'Email the team that the meeting is cancelled',
  'Kannst du Anna schreiben, dass ich krank bin?',
  'Schick Ben die Adresse',
  'Responde al correo de Ana',
  '给我妈写封邮件',
  'Send an email to ben@lake.example',
  'Email Anna the address',
  'Schreib Anna, dass ich mich verspäte',
  'Schick Herrn Keller eine Mail',
  'Antworte ihr, dass ich komme',
  'Escribe a Ana que llego tarde',
  'Respóndele que sí',
  '给张伟发邮件说我迟到了',
  '告诉张伟我迟到了',
  '回复她我会来',
])('“%s” may want a mail sent', (text) => {
  expect(maySendMail(text)).toBe(true)
})

// An opening question word rules a message out even where “reply” occurs in it. “Let me know” and
// “告诉我” fail because the patterns bar the speaker as recipient.
test.each([
  'Show me my unread mail',
  'Did Anna write to me?',
  'How do I write to a CSV?',
  'Write to a file in Python',
  'What does "reply" mean?',
  'Schick mir den Link',
  'Write Python code that sorts a list',
  'Write a poem about Anna',
  'Write me a story',
  'Tell me about the moon',
  'Tell me that story again',
  'What is an email?',
  'Let me know when you are ready',
  'Answer in German',
  'Schreib ein Gedicht über den Herbst',
  'Schreibe Python-Code für eine Liste',
  'Sag mir, wie spät es ist',
  'Erzähl mir eine Geschichte',
  'Escribe un poema',
  'Dime la hora',
  '告诉我一个笑话',
  '写一首诗',
  'How do I cook rice?',
])('“%s” wants none', (text) => {
  expect(maySendMail(text)).toBe(false)
})
