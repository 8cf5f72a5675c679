import { memo } from 'react'
import { splitAgentError } from '../../../data/connection/agent-errors.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { Markdown } from '../../widgets/markdown.tsx'

const METADATA_WARNING =
  /^⚠\s*Model metadata for .+ not found\. Defaulting to fallback metadata; this can degrade performance and cause issues\.$/

/** What an agent has written. Failures of its program stand in the same text: they are explained where they occur. */
export const AssistantText = memo(function AssistantText({ text, streaming = false }: Props) {
  const split = splitAgentError(text)
  if (!split) return <Markdown text={text} className={streaming ? 'zq-caret' : undefined} />
  const { before, error, after } = split
  const warning = METADATA_WARNING.test(before.trim()) ? before.trim() : undefined
  return (
    <>
      {before && !warning && <Markdown text={before} />}
      <ErrorNotice error={withoutName(error)} diagnostics={warning} />
      {after && <AssistantText text={after} streaming={streaming} />}
    </>
  )
})

/** The core service marks the reasons of agents so. They are sentences, and no names of exceptions. */
const withoutName = (error: string) => error.replace(/^Error: /, '')

interface Props {
  text: string
  streaming?: boolean
}
