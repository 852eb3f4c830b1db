import { useEffect, useRef, useState } from 'react'
import { looksLikeHandle } from '../../../shared/handles.ts'
import { FRIEND_REQUEST_SENT_NEXT, useFriendsApi } from '../../domains/friends/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { pick } from '../../ground/state/source.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'

export type Adding = ReturnType<typeof useAddFriend>

/** The add pane's state. The page holds it, so that a look at another tab loses neither the text nor the answer. */
export function useAddFriend(onSent: () => void) {
  const addFriend = useFriendsApi((api) => api.addFriend)
  const toast = useToast()
  const [text, setText] = useState('')
  const [misshapen, setMisshapen] = useState(false)
  const [qrShown, setQrShown] = useState(false)
  const awaitAnswer = useSentRequest(() => {
    toast(`Friend request sent. ${FRIEND_REQUEST_SENT_NEXT}`, 'success')
    onSent()
  })

  return {
    text,
    misshapen,
    qrShown,
    toggleQr: () => setQrShown(!qrShown),
    edit(next: string) {
      setText(next)
      setMisshapen(false)
    },
    submit() {
      const handle = text.trim()
      if (!handle) return
      if (!looksLikeHandle(handle)) return setMisshapen(true)
      awaitAnswer()
      addFriend(handle)
      setText('')
    },
  }
}

/** The server confirms a request only by listing it. Returns the function that starts waiting for that. */
function useSentRequest(onListed: () => void): () => void {
  const { outgoing, friendError } = useFriendsApi(pick('outgoing', 'friendError'))
  const listed = useStable(onListed)
  const awaited = useRef(false)
  const countBefore = useRef(outgoing.length)

  useEffect(() => {
    const growth = outgoing.length - countBefore.current
    countBefore.current = outgoing.length
    if (growth > 0 && awaited.current) listed()
    if (growth !== 0 || friendError) awaited.current = false
  }, [outgoing.length, friendError, listed])

  return () => {
    awaited.current = true
  }
}
