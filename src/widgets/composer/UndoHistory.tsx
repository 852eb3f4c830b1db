import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { createEmptyHistoryState, HistoryPlugin } from '@lexical/react/LexicalHistoryPlugin'
import { REDO_COMMAND, UNDO_COMMAND } from 'lexical'
import { useEffect } from 'react'
import { useOnce } from '../../ground/state/store.ts'
import { type OwnHistory, registerOwnHistory } from '../../ground/ui/controls/index.ts'

/** Undo and redo, by their keys and from the right-click menu. */
export function UndoHistory() {
  const [editor] = useLexicalComposerContext()
  const state = useOnce(createEmptyHistoryState)

  useEffect(() => {
    const history: OwnHistory = {
      can: (step) => (step === 'undo' ? state.undoStack : state.redoStack).length > 0,
      take: (step) => editor.dispatchCommand(step === 'undo' ? UNDO_COMMAND : REDO_COMMAND, undefined),
    }
    return editor.registerRootListener((root) => {
      if (root) registerOwnHistory(root, history)
    })
  }, [editor, state])

  return <HistoryPlugin externalHistoryState={state} />
}
