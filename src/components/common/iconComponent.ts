import type { Component } from 'svelte';

/** An icon handed to a component, which gives it its size: one of our own or of the icon library. */
export type IconComponent = Component<{ strokeWidth?: string }>;
