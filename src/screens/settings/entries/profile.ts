/*
 * Lists the search entries of the profile tab, one section for each row. Only the picture depends
 * on a gate, avatars; the avatar colour stays available without it.
 */
import { section } from './entry.ts'

/**
 * Status and identity have no fixed text in HINTS and are marked hintVaries; the other three get
 * theirs by id.
 */
export const PROFILE_ENTRIES = [
  ...section('profile', 'Status', [
    {
      id: 'profile.status',
      label: 'Custom status',
      hintVaries: true,
      keywords: ['status', 'emoji', 'mood', 'away message'],
    },
  ]),
  ...section('profile', 'About me', [
    { id: 'profile.bio', label: 'About me', keywords: ['bio', 'biography', 'description', 'profile card'] },
  ]),
  ...section('profile', 'Profile picture', [
    {
      id: 'profile.picture',
      label: 'Profile picture',
      gate: 'avatars',
      keywords: ['avatar', 'photo', 'image', 'upload', 'crop'],
    },
  ]),
  ...section('profile', 'Avatar colour', [
    {
      id: 'profile.avatarColour',
      label: 'Avatar colour',
      keywords: ['color', 'colour', 'accent', 'initials', 'banner', 'gradient'],
    },
  ]),
  ...section('profile', 'Identity', [
    {
      id: 'profile.identity',
      label: 'Display name and number',
      hintVaries: true,
      keywords: ['rename', 'name', 'username', 'handle', 'discriminator', 'tag', 'number', 'identity', 'change name'],
    },
  ]),
]
