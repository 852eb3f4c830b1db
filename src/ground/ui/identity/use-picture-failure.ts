import { useContext, useEffect, useState } from 'react'
import { ConnectionContext } from '../../gateway/connection-context.ts'

/** Whether a picture didn't load, and the function that says so. The next successful connection forgets it. */
export function usePictureFailure(): [failed: boolean, fail: () => void] {
  const connection = useContext(ConnectionContext)
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    if (!failed || !connection) return
    let wasConnected = connection.get().authed
    return connection.subscribe(() => {
      const { authed } = connection.get()
      if (authed && !wasConnected) setFailed(false)
      wasConnected = authed
    })
  }, [failed, connection])
  return [failed, () => setFailed(true)]
}
