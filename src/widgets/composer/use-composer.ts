import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { useEffect, useImperativeHandle, useLayoutEffect, useReducer } from 'react'
import { useLatest } from '../../ground/state/latest.ts'
import { useOnce } from '../../ground/state/store.ts'
import { createComposer } from './composer.ts'
import type { MessageComposerProps } from './types.ts'

/** Runs the composer over the surrounding editor, and keeps it in step with the host's props. */
export function useComposer(props: MessageComposerProps) {
  const { value, autoFocus, maxLength, slash } = props
  const [editor] = useLexicalComposerContext()
  // Counted, since a host that sets its old value again in the same draw would otherwise go unnoticed.
  const [reported, countReport] = useReducer((count: number) => count + 1, 0)
  const latest = useLatest({
    ...props,
    onChange(text: string) {
      props.onChange(text)
      countReport()
    },
  })
  const composer = useOnce(() => createComposer(editor, () => latest.current))

  useLayoutEffect(composer.start, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: see `reported`
  useLayoutEffect(() => composer.setValue(value), [composer, value, reported])
  useLayoutEffect(() => {
    if (autoFocus) composer.field.focus()
  }, [composer, autoFocus])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the composer reads the latest props itself
  useEffect(composer.drawMarks, [maxLength])
  // biome-ignore lint/correctness/useExhaustiveDependencies: likewise
  useEffect(composer.suggestions.refresh, [slash?.entries, slash?.recents])

  useImperativeHandle(props.focusRef, () => composer.field.focus, [composer])
  useImperativeHandle(props.submitRef, () => composer.submit, [composer])
  return composer
}
