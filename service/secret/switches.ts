/*
 * Reads the feature switches from the settings; v2 and text count as on only while secret chats
 * are on too.
 */
import type { Context } from '../core/context.ts'

export const secretChatsOn = ({ settings }: Context): boolean => settings.features.secretChats === true

export const secretV2On = (ctx: Context): boolean => secretChatsOn(ctx) && ctx.settings.features.secretV2 === true

export const secretTextOn = (ctx: Context): boolean => secretChatsOn(ctx) && ctx.settings.features.secretText === true
