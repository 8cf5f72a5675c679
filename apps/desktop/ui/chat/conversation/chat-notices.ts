import { SHARED_SETTINGS_NOTICE } from '@orvenix/common/agent-notices'
import { remembered } from '@orvenix/common/remembered'
import type { MessageRecord } from '@orvenix/model/threads'
import { withoutWarningSign } from '../../../data/connection/error-help.ts'

/** Some agents begin every run with the same notice about their settings: each thread shows it once. */
export function deduplicateChatNotices(messages: readonly MessageRecord[]): MessageRecord[] {
  const told = new Set<string>()
  return messages.map((message) => {
    if (message.role !== 'assistant') return message
    const { shown, tells } = told.has(message.threadId) ? afterNotice(message) : beforeNotice(message)
    if (tells) told.add(message.threadId)
    return shown
  })
}

// A conversation is drawn with every word that arrives. What was found out about a message holds as long as the message,
// and its copy has to be the same one each time, or the screen would draw it again.
const beforeNotice = remembered((message: MessageRecord) => withoutRepeatedNotices(message, false))
const afterNotice = remembered((message: MessageRecord) => withoutRepeatedNotices(message, true))

/** The message as it is shown, and whether the notice has been told once it is read. */
function withoutRepeatedNotices(message: MessageRecord, alreadyTold: boolean) {
  const content = noticeFilter(alreadyTold)
  const contentMd = content.filter(message.contentMd)
  const spoken = noticeFilter(alreadyTold)
  const parts = message.parts.map((part) => {
    const text = part.type === 'text' ? spoken.filter(part.text) : undefined
    return part.type === 'text' && text !== undefined && text !== part.text ? { ...part, text } : part
  })
  const isSame = contentMd === message.contentMd && parts.every((part, index) => part === message.parts[index])
  return { shown: isSame ? message : { ...message, contentMd, parts }, tells: content.told() || spoken.told() }
}

function noticeFilter(alreadyTold: boolean) {
  let told = alreadyTold
  return {
    told: () => told,
    filter(text: string): string {
      if (!text.includes(SHARED_SETTINGS_NOTICE)) return text
      const paragraphs = text.split(/\r?\n\r?\n/)
      const kept = paragraphs.filter((paragraph) => {
        if (!withoutWarningSign(paragraph).startsWith(SHARED_SETTINGS_NOTICE)) return true
        const isFirst = !told
        told = true
        return isFirst
      })
      return kept.length < paragraphs.length ? kept.join('\n\n') : text
    },
  }
}
