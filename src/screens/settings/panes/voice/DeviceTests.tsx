/*
 * Lets a person try a microphone with a level meter, or a camera with a preview. The parent owns
 * whether a test runs: `testing` comes in, and `onTesting` asks for a change. Each test builds an
 * `open` function, and `useDeviceTest` holds a capture for as long as that function stays the
 * same. A camera that can't open turns its test off, while a failed microphone test stays on until
 * it is stopped.
 */
import Video from 'lucide-react/icons/video'
import VideoOff from 'lucide-react/icons/video-off'
import { useEffect, useMemo, useRef, useState } from 'react'
import {
  fellBackMessage,
  type NsMode,
  openCallCamera,
  openCallMic,
  watchMicLevel,
} from '../../../../domains/calls/index.ts'
import { Button, classNames, styleVariables } from '../../../../ground/ui/controls/index.ts'
import { type OpenDevice, useDeviceTest } from './use-device-test.ts'
import styles from './voice.module.css'

interface TestProps {
  deviceId: string
  testing: boolean
  onTesting(testing: boolean): void
}

/**
 * The paragraph is rendered even when it is empty, because screen readers announce changes inside
 * a live region that already exists. An error takes the place of the fallback message.
 */
function TestNote({ error, fallback }: { error: string | false; fallback: string | null }) {
  return (
    <p className={classNames('field-note live-region', error && 'error')} aria-live="polite">
      {error || fallback}
    </p>
  )
}

function useMicLevel(stream: MediaStream | null) {
  const [level, setLevel] = useState(0)
  // Holds the stream that failed, not a flag, so a newly opened stream starts without the failure
  // and nothing has to be reset.
  const [broken, setBroken] = useState<MediaStream | null>(null)
  useEffect(() => {
    if (!stream) return
    try {
      // The returned function is the effect's cleanup, which ends the metering when the stream
      // changes or the test goes away.
      return watchMicLevel(stream, setLevel)
    } catch (error) {
      console.warn('[media] the level meter could not start', error)
      setBroken(stream)
    }
  }, [stream])
  // `level` can still hold the last reading of an earlier stream, so without a stream the meter is
  // put at 0. A level of 0.42 gives 42.
  return { percent: stream ? Math.round(level * 100) : 0, meterFailed: stream !== null && stream === broken }
}

export function MicTest({ deviceId, nsMode, testing, onTesting }: TestProps & { nsMode: NsMode }) {
  // The memo is essential. Each level reading renders this component again, and a new function
  // each time would close and reopen the microphone. A change of device or noise mode during a
  // test does reopen it, as intended by the dependencies.
  const open = useMemo<OpenDevice | null>(
    () => (testing ? (isCancelled) => openCallMic(deviceId, nsMode, isCancelled) : null),
    [testing, deviceId, nsMode],
  )
  const opened = useDeviceTest(open)
  const { percent, meterFailed } = useMicLevel(opened?.stream ?? null)
  // `opened` is null while nothing is open or the device is still opening, and `opened.stream` is
  // null when opening failed. That is why the error below compares with null exactly and doesn't
  // treat undefined as a failure.
  const because = opened?.stream ? opened.fellBackBecause : null
  return (
    <>
      <div className={styles.test}>
        <Button onClick={() => onTesting(!testing)}>{testing ? 'Stop test' : 'Test microphone'}</Button>
        {/* biome-ignore lint/a11y/useSemanticElements: drawn like the program's other bars */}
        <div
          role="meter"
          className={classNames('progress', styles.meter)}
          aria-label="Microphone level"
          aria-valuenow={percent}
        >
          <i style={styleVariables({ '--value': `${percent}%` })} />
        </div>
      </div>
      <TestNote
        error={(opened?.stream === null || meterFailed) && 'Couldn’t open that microphone.'}
        fallback={because && fellBackMessage(because, 'test')}
      />
    </>
  )
}

export function CameraTest({ deviceId, testing, onTesting }: TestProps) {
  const [failedId, setFailedId] = useState<string | null>(null)
  const preview = useRef<HTMLVideoElement>(null)
  const open = useMemo<OpenDevice | null>(
    () => (testing ? (isCancelled) => openCallCamera(deviceId, isCancelled) : null),
    [testing, deviceId],
  )
  const opened = useDeviceTest(open)

  // The video element appears as soon as the test starts, and the stream follows later, so it is
  // attached here once it arrives. An undefined stream means there is no result yet, and the
  // effect stops there.
  useEffect(() => {
    if (preview.current) preview.current.srcObject = opened?.stream ?? null
    if (opened?.stream !== null) return
    // Turning the test off also drops `opened`, so the failure has to be remembered separately.
    // Keeping the device's id hides the message once another camera is picked.
    setFailedId(deviceId)
    onTesting(false)
  }, [opened, deviceId, onTesting])

  function toggle() {
    // Clears the old failure, so its message doesn't stand beside a new attempt.
    setFailedId(null)
    onTesting(!testing)
  }

  const Icon = testing ? VideoOff : Video
  const because = opened?.stream ? opened.fellBackBecause : null
  return (
    <>
      <div className={styles.test}>
        <Button onClick={toggle}>
          <Icon className="icon" aria-hidden />
          {testing ? 'Stop test' : 'Test camera'}
        </Button>
      </div>
      {testing && (
        <video ref={preview} className={styles.preview} aria-label="Camera preview" autoPlay muted playsInline />
      )}
      <TestNote
        error={failedId === deviceId && 'Couldn’t open that camera.'}
        fallback={because && fellBackMessage(because, 'test', 'camera')}
      />
    </>
  )
}
