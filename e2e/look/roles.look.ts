/*
 * Photographs each scene at which walkRoles stops, under the scene's name.
 */
import { test } from 'vitest'
import { photograph } from '../support/index.ts'
import { walkRoles } from './roles/scenes.ts'

test('the roles pane and its dialogs', () => walkRoles((page, scene) => photograph(page, `roles-${scene}`)))
