/*
 * Tells Capacitor to package the web client from build as Tarnis.
 */
import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'com.brevond.tarnis',
  appName: 'Tarnis',
  webDir: 'build',
};

export default config;
