/*
 * Checks the word filter that decides whether a model should look closer at a message. A verb and
 * a thing must stand near each other in the same sentence, and which things count depends on the
 * verb.
 */
import { expect, test } from 'vitest'
import { maySpeakOfBuild } from '#understand/build-words'

test.each([
  'I need an app for my football club',
  "Let's build something: a quiz for my class",
  'I want to describe my project first',
  'Could we develop a tool that renames photos?',
  'Ich hätte gern, dass du mir eine App für den Verein baust',
  'Ich brauche eine Website',
  'Quiero una aplicación para mi tienda',
  'Je voudrais un site web pour mon café',
  '我想让你给我做一个记账的小程序',
])('“%s” may want something built', (text) => {
  expect(maySpeakOfBuild(text)).toBe(true)
})

test.each([
  'Write about my favourite game',
  'Who won the game last night?',
  'I want to play a game',
  'Write a summary of my project',
  'I need a tool to fix my bike',
  'What is a web app?',
  'Make a to-do list for my move',
  'Which programs are on TV tonight?',
  'How do I make pancakes?',
  'Create a training plan for ten kilometres',
  'Schreibe eine Geschichte über ein Spiel',
  'Mach mir einen Plan für das Projekt im Garten',
  'Was ist das beste Spiel für zwei?',
  'Haz un resumen de este proyecto',
  '写一首关于春天的诗',
  'Write an email about our new website',
  'Schreibe einen Text über unsere Website',
  'Tell me about the history of the bicycle',
])('“%s” costs no second look', (text) => {
  expect(maySpeakOfBuild(text)).toBe(false)
})
