import { expect } from 'vitest'
import { test } from '../../../../tests/chat.ts'

test('the guide says what it is once, and what it can do instead of guessing', async ({ chat }) => {
  const { send, answer } = await chat()
  await send('Hello')
  expect((await answer()).contentMd).toMatch(
    /^I am the board guide\.[^]*no language model\.[^]*I can't do that\. I can:/,
  )
  await send('Hello')
  expect((await answer()).contentMd).toMatch(/^I can't do that\. I can:[^]*- rehearse tour$/)
})

test('an idea draft keeps what is to be built, and nothing else', async ({ chat }) => {
  const { client } = await chat()
  const { id: projectId } = await client.createIdeaDraft()
  const draft = await chat({ projectId })
  await draft.send('What do you think of lamps?')
  expect((await draft.answer()).contentMd).toContain('Write "build me ..."')
  await draft.send('Build me a lamp with two LEDs')
  expect((await draft.answer()).contentMd).toMatch(/^I have noted/)
  const { manifest } = await client.getProject(projectId)
  expect(manifest.ideaDraft).toEqual({ requestedBuild: 'Build me a lamp with two LEDs' })
})
