import { type ComponentType, createElement } from 'react'
import type { DialogId, DialogSlice, Root, SliceTools } from './store'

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
        const question = createElement(Question as ComponentType<object>, { ...props, onAnswer, key: ++asked })
        set({ question })
      })
    },
  }
}

/** A dialog or a question is in front of the window. */
export function dialogOpen({ dialog, question }: Root): boolean {
  return dialog !== null || question !== null
}
