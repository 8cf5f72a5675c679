/*
 * Shows a question of the agent as a form, as the answer given, or as closed without one. The
 * state follows from the answer in `part`, or from the one just submitted until `part` catches up.
 * While the question waits, the form submits to the core service; after it has closed, the same
 * form hands its text to the message field instead. The choice lives in the card and written text
 * in the UI store's drafts, so both outlast the form and the text also outlasts the card.
 */
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { useAnswerQuestion } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { Textarea } from '../../kit/fields/field.tsx'
import { cn } from '../../kit/cn.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import type { QuestionPart } from './pending-requests.ts'
import { reviewClosedQuestion } from './review-in-composer.ts'
import './requests.css'

const STATUS = {
  waiting: 'Waiting for your answer',
  answered: 'Answer submitted',
  closed: 'Question closed without an answer',
}

/** A question of the agent, which waits for the answer. One that has closed can still be answered by a message. */
export function PendingQuestionCard({ threadId, part }: { threadId: string; part: QuestionPart }) {
  const { mutate: submit, isPending: busy, isSuccess, variables, error } = useAnswerQuestion()
  const choice = useAnswerChoice(part)
  // Matters only for a closed question, whose form stays hidden until the user asks for it.
  const [recovering, setRecovering] = useState(false)
  const isSending = useRef(false) // a second press can come before the form is drawn disabled
  const card = useRef<HTMLDivElement>(null)

  // Counts as the answer as soon as sending succeeds. Otherwise the form would come back for the
  // moment until the messages are updated.
  const submitted = isSuccess ? variables.answer : null
  const resolved = part.answer ?? submitted
  // For example, null gives 'waiting', 'Blue' gives 'answered', and an empty answer gives
  // 'closed'.
  const state = resolved === null ? 'waiting' : resolved ? 'answered' : 'closed'
  useEffect(() => {
    // The form goes away with the answer, and the focus with it.
    return submitted === null ? undefined : focusIfLost(() => card.current)
  }, [submitted])

  useEffect(() => {
    if (recovering) card.current?.scrollIntoView({ block: 'nearest' }) // the form grows downwards, out of sight
  }, [recovering])

  // Serves both uses of the form. The state is checked when the user submits, so an answer to a
  // question that has closed meanwhile isn't sent to the agent.
  const answer = (value: string) => {
    if (state !== 'waiting') {
      // If the text can't be handed over, the form stays open with what was written.
      if (!recovering || !reviewClosedQuestion(threadId, part, value)) return
      choice.forget()
      setRecovering(false)
      return
    }
    // A blank answer is dropped here, as an empty one would read as a closed question.
    if (!value.trim() || isSending.current) return
    isSending.current = true
    // The lock is released on failure alone, so that the user can try again. After a success it
    // stays, since the question is settled.
    const onError = () => {
      isSending.current = false
    }
    // The draft is cleared on success and not before, so that a failed attempt keeps the written
    // text.
    submit({ threadId, requestId: part.requestId, answer: value }, { onError, onSuccess: choice.forget })
  }

  // A closed question uses the form only during recovery; an answered one doesn't show it at all.
  const isAsking = state === 'waiting' || (state === 'closed' && recovering)
  return (
    <div
      ref={card}
      tabIndex={-1}
      className={cn('zq-request flex flex-col items-start gap-2.5', isAsking && 'p-3')}
      data-state={state}
      data-pending-question={state === 'waiting' ? part.requestId : undefined}
    >
      <span
        role="status"
        className={
          state === 'answered' ? 'sr-only' : cn('text-xs', state === 'waiting' ? 'text-warning' : 'text-muted')
        }
      >
        {STATUS[state]}
      </span>
      {isAsking ? (
        <AnswerForm
          question={part.question}
          choice={choice}
          busy={busy}
          review={state === 'closed'}
          onSubmit={() => answer(choice.value)}
        />
      ) : state === 'answered' ? (
        <p className="zq-step whitespace-pre-wrap">
          <Icon name="check" width={14} height={14} className="self-start mt-1.75 text-success" aria-hidden />
          <span className="min-w-0 wrap-anywhere">
            {part.question} <b className="font-medium text-fg">{resolved}</b>
          </span>
        </p>
      ) : (
        <>
          <b className="whitespace-pre-wrap">{part.question}</b>
          <p className="zq-hint">No answer was sent. You can continue with a follow-up message.</p>
          <Button size="sm" onClick={() => setRecovering(true)}>
            Answer in chat
          </Button>
        </>
      )}
      {state === 'waiting' && error !== null && <ErrorNotice error={error} />}
    </div>
  )
}

/** The place of the user's own answer beside the options. */
const OWN = -1

/**
 * What the user has chosen or written so far. The text is kept like that of a message: the card goes when another chat is
 * opened, and when the question closes over a half-written answer.
 */
function useAnswerChoice({ requestId, options = [] }: QuestionPart) {
  // The request id keeps the drafts of different questions apart, and the prefix separates them
  // from those of chats in the same store.
  const draftKey = `answer:${requestId}`
  const ownAnswer = useUiStore((ui) => ui.drafts[draftKey] ?? '')
  // With options and no draft nothing is chosen at first. A draft from earlier, or a question
  // without options, selects the text field at once, so that saved text is visible again.
  const [selected, setSelected] = useState<number | null>(options.length > 0 && !ownAnswer ? null : OWN)
  const setOwnAnswer = (text: string) => useUiStore.getState().setDraft(draftKey, text)
  // Clears the written text but leaves `selected` as it is.
  const forget = () => setOwnAnswer('')
  // With the options 'Red' and 'Blue', 1 gives 'Blue', null gives an empty value, and `OWN` gives
  // the written text without outer spaces. An index beyond the options also gives an empty value,
  // which keeps the submit button disabled.
  const value = selected === OWN ? ownAnswer.trim() : selected === null ? '' : (options[selected] ?? '')
  return { options, selected, setSelected, ownAnswer, setOwnAnswer, forget, value }
}

interface AnswerFormProps {
  question: string
  choice: ReturnType<typeof useAnswerChoice>
  busy: boolean
  /** The answer goes into the message field instead of to the agent. */
  review: boolean
  onSubmit: () => void
}

function AnswerForm({ question, choice, busy, review, onSubmit }: AnswerFormProps) {
  const { options, selected, setSelected, ownAnswer, setOwnAnswer, value } = choice
  // A name of its own for each form; with a shared one, the radio buttons of two cards would form
  // a single group.
  const group = useId()
  // Whether the text field takes the focus when it appears. A mouse click on the radio button has
  // a `detail` of 1 and sets it; a change by arrow key has 0, so the focus stays among the
  // options.
  const [writes, setWrites] = useState(false)
  const radio = (index: number, text: string) => (
    <label key={index} className="flex items-start gap-2 whitespace-pre-wrap">
      <input
        type="radio"
        name={group}
        className="mt-0.5"
        checked={selected === index}
        onChange={(event) => {
          setSelected(index)
          // Arrow keys only pass through the choices.
          setWrites(index === OWN && (event.nativeEvent as MouseEvent).detail > 0)
        }}
      />
      {text}
    </label>
  )
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    onSubmit()
  }
  return (
    <form className="flex w-full flex-col gap-2.5" onSubmit={submit}>
      {review && (
        <p className="zq-hint">
          The original request ended. Prepare a follow-up in the message box, then review and send it to continue.
        </p>
      )}
      <fieldset className="flex min-w-0 flex-col gap-2.5" disabled={busy}>
        <legend className="mb-2.5 font-semibold whitespace-pre-wrap">{question}</legend>
        {options.map((text, index) => radio(index, text))}
        {options.length > 0 && radio(OWN, 'Write my own answer')}
        {selected === OWN && (
          <Textarea
            rows={3}
            autoFocus={writes}
            aria-label="Your answer"
            placeholder="Tell me what you prefer…"
            value={ownAnswer}
            onChange={(event) => setOwnAnswer(event.target.value)}
          />
        )}
      </fieldset>
      <div className="flex items-center gap-2">
        <span className="zq-hint flex-1">
          {options.length > 0 ? 'Choose one or write your own answer.' : 'Submit your answer to continue.'}
        </span>
        <Button type="submit" variant="primary" size="sm" disabled={busy || !value}>
          {busy ? 'Submitting…' : review ? 'Review answer in chat' : 'Submit answer'}
        </Button>
      </div>
    </form>
  )
}
