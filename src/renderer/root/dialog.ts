import { type ComponentType, createElement, type ReactElement } from 'react'
import type { Root, SliceTools } from './store'

export type DialogId =
  | 'challenge'
  | 'choose-book-for-editing'
  | 'history'
  | 'kindle-proof'
  | 'link'
  | 'make-translation'
  | 'manageFonts'
  | 'merge-author-names'
  | 'new-book'
  | 'prepare'
  | 'print'
  | 'print-order'
  | 'profile'
  | 'publish'
  | 'publish-template'
  | 'settings'
  | 'word-export'
  | 'submit-review'

/** A question calls this once, with null when it is cancelled. */
interface Answerable<Answer> {
  onAnswer(answer: Answer | null): void
}

type AnswerOf<Props> = Props extends Answerable<infer Answer> ? Answer : never

/** One dialog at a time, and one question over it. Opening another replaces it. */
export interface DialogSlice {
  dialog: DialogId | null
  question: ReactElement | null
  openDialog(id: DialogId): void
  closeDialog(): void
  /** Resolves to null when the question is cancelled, or replaced, or the dialog under it changes. */
  ask<Props extends Answerable<never>>(
    Question: ComponentType<Props>,
    props: Omit<Props, 'onAnswer'>,
  ): Promise<AnswerOf<Props> | null>
  cancelQuestion(): void
}

export function dialogSlice({ set }: SliceTools): DialogSlice {
  let answerOpenQuestion: ((answer: null) => void) | undefined
  let asked = 0
  const cancelQuestion = () => answerOpenQuestion?.(null)

  function show(dialog: DialogId | null): void {
    cancelQuestion()
    set({ dialog })
  }

  return {
    dialog: null,
    question: null,
    openDialog: show,
    closeDialog: () => show(null),
    cancelQuestion,
    ask(Question, props) {
      cancelQuestion()
      return new Promise((resolve) => {
        function onAnswer(answer: null): void {
          if (answerOpenQuestion !== onAnswer) return
          answerOpenQuestion = undefined
          set({ question: null })
          resolve(answer)
        }
        answerOpenQuestion = onAnswer
        // The key gives the same question, asked twice in a row, fresh fields.
        set({ question: createElement(Question as ComponentType<object>, { ...props, onAnswer, key: ++asked }) })
      })
    },
  }
}

/** A dialog or a question is in front of the window. */
export function dialogOpen({ dialog, question }: Root): boolean {
  return dialog !== null || question !== null
}
